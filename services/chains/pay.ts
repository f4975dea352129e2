import { PORTS } from '../ports';
import { readPayment } from './payment';

/** `npm run pay -- ADDRESS AMOUNT COIN`: the running services send test coins from their faucet. */
async function pay(words: readonly string[]): Promise<string> {
  const payment = readPayment(words);
  const response = await fetch(`http://127.0.0.1:${PORTS.control}/faucet`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(payment),
  }).catch(() => {
    throw new Error('The local services do not run. Start them with: npm start');
  });
  const answer = (await response.json()) as { txid?: string; message?: string };
  if (!answer.txid) throw new Error(`Nothing was sent: ${answer.message}.`);
  return `Sent ${words[1]} ${words[2].toUpperCase()} to ${words[0]}\nTransaction ${answer.txid}`;
}

try {
  console.log(await pay(process.argv.slice(2)));
} catch (error) {
  console.error((error as Error).message);
  process.exitCode = 1;
}
