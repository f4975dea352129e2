import { existsSync } from 'node:fs';
import { copyFile, mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { join, relative } from 'node:path';
import capacitor, { PUSH_KEYS } from '../../capacitor.config';
import { finish, ROOT, startNode } from '../../scripts/processes.mjs';
import app from '../../src/assets/appConfig.json' with { type: 'json' };
import { SHARE_SCHEMES, URL_SCHEMES } from '../links';
import { HEAR_ONLY_THE_APP } from './app-messages';
import { ADD_IOS_DISK_PLUGIN, androidDiskPlugin } from './disk-plugin';
import type { drawPictures } from './pictures';
import { LIST_PRIVACY_INFO, PRIVACY_INFO } from './privacy-info';
import { checkProject, update } from './update';

const PERMISSIONS = {
  NSCameraUsageDescription: 'Fernwick uses the camera to scan payment codes.',
  NSFaceIDUsageDescription: 'Fernwick uses Face ID to keep others out of your wallets.',
};

/** What Android leaves out when it moves an app to another phone: everything. */
const TRANSFER_RULES = `<?xml version="1.0" encoding="utf-8"?>
<data-extraction-rules>
    <device-transfer>
        <exclude domain="root" path="." />
        <exclude domain="file" path="." />
        <exclude domain="database" path="." />
        <exclude domain="sharedpref" path="." />
        <exclude domain="external" path="." />
    </device-transfer>
</data-extraction-rules>
`;

/** The local services have no certificate. Invoices in test coins come from `test.localhost`. */
const NETWORK_RULES = `<?xml version="1.0" encoding="utf-8"?>
<network-security-config>
    <domain-config cleartextTrafficPermitted="true">
        <domain>127.0.0.1</domain>
        <domain includeSubdomains="true">localhost</domain>
    </domain-config>
</network-security-config>
`;

/** Read where it lies, so that no copy of a password is made. */
const SIGNING = `def signing = new Properties()
def signingFile = rootProject.file('../shells/phones/signing.properties')
if (signingFile.exists()) signingFile.withInputStream { signing.load(it) }

android {`;

/** With it the system picks the keys of a release. Without, Android Studio asks for them. */
const SIGNED_RELEASE = `signingConfigs {
        release {
            if (signing.storeFile) {
                storeFile file(signing.storeFile)
                storePassword signing.storePassword
                keyAlias signing.keyAlias
                keyPassword signing.keyPassword
            }
        }
    }
    buildTypes {
        release {
            if (signing.storeFile) signingConfig signingConfigs.release`;

const ACTIVITY = `package ${capacitor.appId};

import android.content.Intent;
import android.os.Bundle;
import com.getcapacitor.BridgeActivity;

public class MainActivity extends BridgeActivity {

    @Override
    protected void onCreate(Bundle savedInstanceState) {
        boolean wasOpenedFromHistory =
            (getIntent().getFlags() & Intent.FLAG_ACTIVITY_LAUNCHED_FROM_HISTORY) != 0;
        // Android brings the app back with the link that once started it, which may ask for a payment.
        if (savedInstanceState != null || wasOpenedFromHistory) {
            setIntent(new Intent(Intent.ACTION_MAIN));
        }
        registerPlugin(DiskPlugin.class);
        super.onCreate(savedInstanceState);
    }
}
`;

/** A build of the app for phones. */
interface Build {
  /** The folder with index.html. */
  webDir: string;
  /** Whether it talks to the services that run beside it. */
  isTrial: boolean;
  draw: typeof drawPictures;
}

/**
 * Makes the native projects `android` and `ios` in a folder, or brings them up to date. Gives the
 * files that need a look, as people changed them where their template has changed, too.
 */
export async function makeProjects(folder: string, build: Build): Promise<string[]> {
  for (const platform of ['android', 'ios']) checkProject(join(folder, platform));
  await mkdir(join(ROOT, 'dist'), { recursive: true });
  const drafts = await mkdtemp(join(ROOT, 'dist/phones-'));
  try {
    await copyFile(join(ROOT, 'package.json'), join(drafts, 'package.json'));
    await writeFile(
      join(drafts, 'capacitor.config.json'),
      // Both projects get a copy, which goes to people: no path of this machine belongs there.
      JSON.stringify({ ...capacitor, webDir: relative(drafts, build.webDir) }),
    );
    const [android, ios] = [join(drafts, 'android'), join(drafts, 'ios')];
    for (const platform of ['android', 'ios']) {
      const cli = join(ROOT, 'node_modules/@capacitor/cli/bin/capacitor');
      const add = startNode([cli, 'add', platform], {
        cwd: drafts,
        stdio: ['ignore', 'pipe', 'pipe'],
      });
      await finish(add, `The ${platform} project could not be made.`);
    }
    // They move up to the project's own folder.
    const packages: [RegExp, string] = [/\.\.\/\.\.\/\.\.\/node_modules/g, '../node_modules'];
    await change(join(android, 'capacitor.settings.gradle'), [packages]);
    await change(join(ios, 'App/CapApp-SPM/Package.swift'), [packages]);

    await configureAndroid(android, build.isTrial);
    if (existsSync(PUSH_KEYS)) await copyFile(PUSH_KEYS, join(android, 'app/google-services.json'));
    await configureIos(join(ios, 'App'), build.isTrial);
    await build.draw(join(android, 'app/src/main/res'), capacitor.backgroundColor!);
    await build.draw(join(ios, 'App/App/Assets.xcassets'), capacitor.backgroundColor!);
    return [
      ...(await update(join(folder, 'android'), android)),
      ...(await update(join(folder, 'ios'), ios)),
    ];
  } finally {
    await rm(drafts, { recursive: true });
  }
}

async function configureAndroid(folder: string, isTrial: boolean): Promise<void> {
  const schemes = URL_SCHEMES.map((scheme) => `<data android:scheme="${scheme}" />`);
  const links = `<intent-filter>
                <action android:name="android.intent.action.VIEW" />
                <category android:name="android.intent.category.DEFAULT" />
                <category android:name="android.intent.category.BROWSABLE" />
                ${schemes.join('\n                ')}
            </intent-filter>`;
  const permissions = `<uses-permission android:name="android.permission.CAMERA" />
    <uses-permission android:name="android.permission.POST_NOTIFICATIONS" />
    <uses-permission android:name="android.permission.USE_BIOMETRIC" />
    <uses-feature android:name="android.hardware.camera" android:required="false" />`;
  const sharing = SHARE_SCHEMES.map(
    (scheme) => `<intent>
            <action android:name="android.intent.action.VIEW" />
            <data android:scheme="${scheme}" />
        </intent>`,
  );
  const queries = `<queries>\n        ${sharing.join('\n        ')}\n    </queries>`;
  const main = join(folder, 'app/src/main');
  let rules = 'android:dataExtractionRules="@xml/transfer_rules"';
  await writeFile(join(main, 'res/xml/transfer_rules.xml'), TRANSFER_RULES);
  if (isTrial) {
    rules += '\n        android:networkSecurityConfig="@xml/network_rules"';
    await writeFile(join(main, 'res/xml/network_rules.xml'), NETWORK_RULES);
  }
  const code = join(main, 'java', ...capacitor.appId!.split('.'));
  await writeFile(join(code, 'MainActivity.java'), ACTIVITY);
  await writeFile(join(code, 'DiskPlugin.java'), androidDiskPlugin(capacitor.appId!));
  await change(join(main, 'AndroidManifest.xml'), [
    // A copy would be of no use: the key that seals the wallets never leaves the phone.
    ['android:allowBackup="true"', `android:allowBackup="false"\n        ${rules}`],
    ['android:name=".MainActivity"', '$&\n            android:screenOrientation="portrait"'],
    ['</intent-filter>', `$&\n\n            ${links}`],
    ['</manifest>', `\n    ${permissions}\n\n    ${queries}\n$&`],
  ]);
  await change(join(folder, 'app/build.gradle'), [
    ['versionCode 1', `versionCode ${app.androidVersion}`],
    ['versionName "1.0"', `versionName "${app.version}"`],
    ['android {', SIGNING],
    [/buildTypes \{\s*release \{/, SIGNED_RELEASE],
  ]);
  await change(join(main, 'res/values/ic_launcher_background.xml'), [['#FFFFFF', '#14245E']]);
  const item = (name: string) =>
    `$&\n        <item name="${name}">${capacitor.backgroundColor}</item>`;
  await change(join(main, 'res/values/styles.xml'), [
    // Older web views leave the ground beneath the clock and the buttons to the window.
    [/<item name="android:background">@null.*/, item('android:windowBackground')],
    [/<item name="android:background">@drawable.*/, item('windowSplashScreenBackground')],
  ]);
}

async function configureIos(folder: string, isTrial: boolean): Promise<void> {
  const schemes = URL_SCHEMES.map((scheme) => `<string>${scheme}</string>`);
  const entries = Object.entries(PERMISSIONS).map(
    ([key, text]) => `<key>${key}</key>\n\t<string>${text}</string>`,
  );
  entries.push(`<key>CFBundleURLTypes</key>
	<array>
		<dict>
			<key>CFBundleURLName</key>
			<string>$(PRODUCT_BUNDLE_IDENTIFIER)</string>
			<key>CFBundleURLSchemes</key>
			<array>${schemes.join('')}</array>
		</dict>
	</array>`);
  const sharing = SHARE_SCHEMES.map((scheme) => `<string>${scheme}</string>`);
  entries.push(`<key>LSApplicationQueriesSchemes</key>\n\t<array>${sharing.join('')}</array>`);
  entries.push('<key>UIRequiresFullScreen</key>\n\t<true/>');
  if (isTrial) {
    // The local services have no certificate.
    entries.push(`<key>NSAppTransportSecurity</key>
	<dict>
		<key>NSAllowsLocalNetworking</key>
		<true/>
	</dict>`);
  }
  await change(join(folder, 'App/Info.plist'), [
    [/\s*<string>UIInterfaceOrientation(Landscape\w+|PortraitUpsideDown)<\/string>/g, ''],
    [/<\/dict>\s*<\/plist>/, `\t${entries.join('\n\t')}\n$&`],
  ]);
  // Xcode itself turns "development" into "production" for the store.
  await writeFile(
    join(folder, 'App/App.entitlements'),
    `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
<dict>
	<key>aps-environment</key>
	<string>development</string>
</dict>
</plist>
`,
  );
  await writeFile(join(folder, 'App/PrivacyInfo.xcprivacy'), PRIVACY_INFO);
  await change(join(folder, 'App.xcodeproj/project.pbxproj'), [
    [/MARKETING_VERSION = 1\.0;/g, `MARKETING_VERSION = ${app.version};`],
    [/CURRENT_PROJECT_VERSION = 1;/g, `CURRENT_PROJECT_VERSION = ${app.androidVersion};`],
    // The first whose web view can run the app.
    [/IPHONEOS_DEPLOYMENT_TARGET = 15\.0;/g, 'IPHONEOS_DEPLOYMENT_TARGET = 16.4;'],
    ...LIST_PRIVACY_INFO,
    [/INFOPLIST_FILE = /g, 'CODE_SIGN_ENTITLEMENTS = App/App.entitlements;\n\t\t\t\t$&'],
  ]);
  await change(join(folder, 'App/SceneDelegate.swift'), [
    ...HEAR_ONLY_THE_APP,
    ...ADD_IOS_DISK_PLUGIN,
  ]);
  // Hands what Apple says about push notifications to the app.
  await change(join(folder, 'App/AppDelegate.swift'), [
    [
      /}\s*$/,
      `
    func application(_ application: UIApplication, didRegisterForRemoteNotificationsWithDeviceToken deviceToken: Data) {
        NotificationCenter.default.post(name: .capacitorDidRegisterForRemoteNotifications, object: deviceToken)
    }

    func application(_ application: UIApplication, didFailToRegisterForRemoteNotificationsWithError error: Error) {
        NotificationCenter.default.post(name: .capacitorDidFailToRegisterForRemoteNotifications, object: error)
    }
}
`,
    ],
  ]);
}

/** Replaces texts of a file. Fails where one is missing, as after an update of the template. */
async function change(file: string, changes: [string | RegExp, string][]): Promise<void> {
  let text = await readFile(file, 'utf8');
  for (const [from, to] of changes) {
    const changed = text.replace(from, to);
    if (changed === text) throw new Error(`${file} has no ${from}`);
    text = changed;
  }
  await writeFile(file, text);
}
