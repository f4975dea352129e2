import { extname, join, sep } from 'node:path';

/**
 * The file of a built app that an address names. Throws for an address that names none.
 * @param {string} folder
 * @param {string} url
 */
export function appFile(folder, url) {
  const path = decodeURIComponent(new URL(url, 'http://localhost').pathname);
  const file = join(folder, path === '/' ? 'index.html' : path);
  // The URL parser has resolved plain dots, but an encoded slash can hide some.
  if (!file.startsWith(folder + sep) || !extname(file)) throw new Error('no file of the app');
  return file;
}
