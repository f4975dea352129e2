/**
 * Reads a file that comes with the app, such as `assets/appConfig.json`. Every shell serves its
 * installed files to the page, so one way fits all builds.
 */
export async function readAsset(path: string): Promise<string> {
  const response = await fetch(path);
  if (!response.ok) throw new Error(`${path} can't be read: ${response.status}`);
  return response.text();
}
