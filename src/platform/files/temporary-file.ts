/** Typed here, as the plugin's own enumerations would load it at once. */
const DIRECTORY = 'CACHE' as import('@capacitor/filesystem').Directory;
const ENCODING = 'utf8' as import('@capacitor/filesystem').Encoding;

/** A text that is to leave the app as a file. */
export interface TextFile {
  name: string;
  text: string;
}

export interface BinaryFile {
  name: string;
  base64: string;
}

/** Writes a file that other apps on the phone may be given, and gives its address. */
export async function writeTemporaryFile(file: TextFile | BinaryFile): Promise<string> {
  const { Filesystem } = await import('@capacitor/filesystem');
  // Without an encoding, it takes the data for base 64.
  const content = 'text' in file ? { data: file.text, encoding: ENCODING } : { data: file.base64 };
  const options = { path: file.name, directory: DIRECTORY, ...content };
  return (await Filesystem.writeFile(options)).uri;
}

export async function removeTemporaryFile(name: string): Promise<void> {
  const { Filesystem } = await import('@capacitor/filesystem');
  await Filesystem.deleteFile({ path: name, directory: DIRECTORY });
}
