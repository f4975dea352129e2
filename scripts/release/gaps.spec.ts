/*
 * Tests `findGaps` from both sides: complete settings give no gap, and each row of the table
 * spoils one host and expects one message.
 */
import { findGaps } from './gaps';

const HOSTS = {
  services: 'https://wallet.example.org/api',
  blockExplorer: 'explorer.example.org',
  exchange: { host: 'https://exchange.example.org', client_id: 'fernwick', client_secret: 'own' },
};

it('takes the settings of a release', () => {
  // A host that merely begins with "localhost" is not this machine, so it has to pass.
  expect(
    findGaps({ hosts: HOSTS, others: { termsOfUse: 'https://localhost.example.org' } }),
  ).toEqual([]);
});

it.each([
  [{ services: '' }, 'hosts.services is missing'],
  [{ services: 'https://127.0.0.1:3232' }, 'hosts.services leads to the machine'],
  [{ services: 'http://test.localhost' }, 'hosts.services leads to the machine'],
  [{ services: 'https://[::1]:3232/api' }, 'hosts.services leads to the machine'],
  [{ services: 'http://wallet.example.org' }, 'hosts.services has to begin with "https://"'],
  [{ services: 'wallet.example.org' }, 'hosts.services has to begin with "https://"'],
  [{ services: 'https://wallet.example.org/' }, 'hosts.services has to begin with "https://"'],
  [{ blockExplorer: '127.0.0.1:3232' }, 'hosts.blockExplorer leads to the machine'],
  [{ blockExplorer: 'https://example.org' }, 'hosts.blockExplorer has to begin without a scheme'],
  [
    { exchange: { ...HOSTS.exchange, client_secret: 'known-to-the-local-exchange' } },
    'hosts.exchange.client_secret is the secret of the local exchange',
  ],
])('refuses %j', (changes, gap) => {
  // The list must have exactly one element, so a second gap fails the test too.
  expect(findGaps({ hosts: { ...HOSTS, ...changes } })).toEqual([expect.stringContaining(gap)]);
});
