import { lookup } from 'node:dns/promises';
import { type IncomingMessage, request as requestHttp } from 'node:http';
import { request as requestHttps } from 'node:https';
import { BlockList } from 'node:net';
import { Readable } from 'node:stream';

/** Hosts that may be asked though their address is private, such as "localhost:3234". */
export const listedHosts = new Set<string>();

/** Addresses that lead to this machine, or into the network around it. */
const PRIVATE = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  PRIVATE.addSubnet(network, prefix);
}
for (const [network, prefix] of [
  ['::', 127],
  ['64:ff9b::', 96],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  PRIVATE.addSubnet(network, prefix, 'ipv6');
}

export class PrivateHostError extends Error {
  override readonly name = 'PrivateHostError';
}

/**
 * Posts JSON to an address that anyone may have named. It must not be one that only this service can
 * reach. Follows no redirection.
 */
export async function postOutside(
  address: string,
  { body, signal }: { body: string; signal: AbortSignal },
): Promise<Response> {
  const url = new URL(address);
  const addresses = await lookup(url.hostname.replace(/[[\]]/g, ''), { all: true });
  const isPrivate = addresses.some(({ address, family }) =>
    PRIVATE.check(address, family === 6 ? 'ipv6' : 'ipv4'),
  );
  if (isPrivate && !listedHosts.has(url.host)) throw new PrivateHostError();

  const answer = await new Promise<IncomingMessage>((resolve, reject) => {
    const request = (url.protocol === 'https:' ? requestHttps : requestHttp)(url, {
      method: 'POST',
      headers: { 'content-type': 'application/json', accept: 'application/json' },
      // A second look might find others.
      lookup: (_hostname, _options, found) => found(null, addresses),
      signal,
    });
    request.on('response', resolve).on('error', reject).end(body);
  });
  const status = answer.statusCode!;
  if (status >= 300 && status < 400) throw new Error('the merchant moved');
  const isEmpty = status === 204 || status === 205;
  return new Response(isEmpty ? null : (Readable.toWeb(answer) as ReadableStream), { status });
}
