/** Where the plugin for secrets keeps them on Android. */
const SECRETS = 'WSSecureStorageSharedPreferences';

/**
 * The plugin `Disk` of both projects. Its `flush` ends when a file or folder has reached the disk, which
 * no plugin for files waits for: a power cut can empty what was written seconds before. Nor does Android's
 * plugin for secrets wait, or tell that there was no room: `flushSecrets` does.
 */
export const androidDiskPlugin = (appId: string) => `package ${appId};

import android.content.Context;
import android.content.SharedPreferences;
import android.net.Uri;
import android.system.ErrnoException;
import android.system.Os;
import android.system.OsConstants;
import com.getcapacitor.Plugin;
import com.getcapacitor.PluginCall;
import com.getcapacitor.PluginMethod;
import com.getcapacitor.annotation.CapacitorPlugin;
import java.io.FileDescriptor;

@CapacitorPlugin(name = "Disk")
public class DiskPlugin extends Plugin {

    @PluginMethod
    public void flush(PluginCall call) {
        try {
            String path = Uri.parse(call.getString("uri", "")).getPath();
            FileDescriptor file = Os.open(path, OsConstants.O_RDONLY, 0);
            try {
                Os.fsync(file);
            } finally {
                Os.close(file);
            }
            call.resolve();
        } catch (ErrnoException error) {
            call.reject(error.getMessage());
        }
    }

    @PluginMethod
    public void flushSecrets(PluginCall call) {
        SharedPreferences secrets = getContext().getSharedPreferences("${SECRETS}", Context.MODE_PRIVATE);
        // Some versions of Android write nothing unless something changes.
        if (secrets.edit().putLong("flushedAt", System.nanoTime()).commit()) {
            call.resolve();
        } else {
            call.reject("The secrets could not be written");
        }
    }
}
`;

/** Changes to the file of the iOS project that `HEAR_ONLY_THE_APP` has changed: Xcode knows no new one. */
export const ADD_IOS_DISK_PLUGIN: [string | RegExp, string][] = [
  [/ *controller\.add\(.*\n/, '$&        bridge.registerPluginInstance(DiskPlugin())\n'],
  [
    /$/,
    `
private class DiskPlugin: CAPPlugin, CAPBridgedPlugin {
    let identifier = "DiskPlugin"
    let jsName = "Disk"
    let pluginMethods = [CAPPluginMethod(name: "flush", returnType: CAPPluginReturnPromise)]

    @objc func flush(_ call: CAPPluginCall) {
        let file = open(URL(string: call.getString("uri") ?? "")?.path ?? "", O_RDONLY)
        defer { close(file) }
        // The first also empties the buffer of the disk itself. Not every file system knows it.
        if fcntl(file, F_FULLFSYNC) == 0 || fsync(file) == 0 {
            call.resolve()
        } else {
            call.reject(String(cString: strerror(errno)))
        }
    }
}
`,
  ],
];
