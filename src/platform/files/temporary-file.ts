/** Typed here, as the plugin's own enumerations would load it at once. */
const DIRECTORY = 'CACHE' as import('@capacitor/filesystem').Directory;
const ENCODING = 'utf8' as import('@capacitor/filesystem').Encoding;

/** A text that is to leave the app as a file. */
export interface TextFile {
  name: string;
  text: string;
}

/** Writes a file that other apps on the phone may be given, and gives its address. */
export async function writeTemporaryFile({ name, text }: TextFile): Promise<string> {
  const { Filesystem } = await import('@capacitor/filesystem');
  const options = { path: name, data: text, directory: DIRECTORY, encoding: ENCODING };
  return (await Filesystem.writeFile(options)).uri;
}
