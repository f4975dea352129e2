import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { createServer } from 'node:http';
import { extname } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { appFile } from './app-file.mjs';

/** @type {Record<string, string>} */
const TYPES = {
  '.css': 'text/css',
  '.html': 'text/html; charset=utf-8',
  '.ico': 'image/x-icon',
  '.jpg': 'image/jpeg',
  '.js': 'text/javascript',
  '.json': 'application/json',
  '.map': 'application/json',
  '.png': 'image/png',
  '.po': 'text/plain; charset=utf-8',
  '.svg': 'image/svg+xml',
  '.wasm': 'application/wasm',
  '.webp': 'image/webp',
  '.woff2': 'font/woff2',
};

const NAME = 'Fernwick';

/**
 * Serves the files of a built app on this machine only. Port 0 takes a free one.
 * @param {string} folder
 * @param {number} port
 * @returns {Promise<{ url: string; close: () => void }>}
 */
export async function serve(folder, port) {
  const server = createServer(async ({ headers, url = '' }, response) => {
    response.setHeader('server', NAME);
    // The browser would keep other wallets for this name than for the number.
    if (headers.host?.startsWith('localhost:')) {
      const location = `http://${headers.host.replace('localhost', '127.0.0.1')}${url}`;
      response.writeHead(302, { location }).end();
      return;
    }
    try {
      const file = appFile(folder, url);
      const { size } = await stat(file);
      const stream = createReadStream(file);
      await once(stream, 'open');
      response.writeHead(200, {
        'cache-control': 'no-cache',
        'content-length': size,
        'content-type': TYPES[extname(file)] ?? 'application/octet-stream',
        'x-content-type-options': 'nosniff',
      });
      await pipeline(stream, response);
    } catch {
      if (response.headersSent) response.destroy();
      else response.writeHead(404).end();
    }
  });
  await new Promise((resolve, reject) => {
    server.on('error', reject).listen(port, '127.0.0.1', () => resolve(undefined));
  });
  const address = /** @type {import('node:net').AddressInfo} */ (server.address());
  return {
    url: `http://127.0.0.1:${address.port}`,
    close: () => {
      server.close();
      server.closeAllConnections();
    },
  };
}

/**
 * Whether Fernwick is served at an address, or is about to be.
 * @param {string} url
 */
export async function isServed(url) {
  const answer = await fetch(url, { signal: AbortSignal.timeout(2000) }).catch(() => undefined);
  return answer?.headers.get('server') === NAME;
}
