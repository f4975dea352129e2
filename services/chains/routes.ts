import type { FastifyInstance } from 'fastify';
import type { CoinCode, NetworkName } from '../../wallet-client/wire';
import { ChainError } from './chain';
import type { Chains } from './chains';

export interface FaucetRequest {
  coin: CoinCode;
  network: NetworkName;
  address: string;
  /** Base units, in digits. */
  amount: string;
}

/** What is paid to an address, in base units. */
type Payment = Pick<FaucetRequest, 'address' | 'amount'>;

const chainFields = {
  coin: { enum: ['btc', 'bch', 'nvx', 'eth'] },
  network: { enum: ['livenet', 'testnet'] },
};

/** `POST /faucet` sends test coins to any address. */
export function addFaucetRoute(app: FastifyInstance, chains: Chains): void {
  const schema = {
    body: {
      type: 'object',
      required: ['coin', 'network', 'address', 'amount'],
      properties: {
        ...chainFields,
        address: { type: 'string' },
        amount: { type: 'string', pattern: '^\\d{1,40}$' },
      },
    },
  };
  app.post<{ Body: FaucetRequest }>('/faucet', { schema }, (request, reply) => {
    const { coin, network, address, amount } = request.body;
    try {
      reply.send({ txid: chains.of(coin, network).fund(address, BigInt(amount)) });
    } catch (error) {
      if (!(error instanceof ChainError)) throw error;
      reply.code(400).send({ message: error.message });
    }
  });
}

/**
 * `POST /mine` makes a block, for tests that don't wait for one. Test coins can be paid in it, which
 * then nobody sees unconfirmed.
 */
export function addMineRoute(app: FastifyInstance, chains: Chains): void {
  const schema = {
    body: { type: 'object', required: ['coin', 'network'], properties: chainFields },
  };
  app.post<{
    Body: { coin: CoinCode; network: NetworkName; others?: string[]; payments?: Payment[] };
  }>('/mine', { schema }, (request, reply) => {
    const { coin, network, others, payments = [] } = request.body;
    const chain = chains.of(coin, network);
    for (const { address, amount } of payments) chain.fund(address, BigInt(amount));
    chain.mine(others);
    reply.send({});
  });
}

/** `POST /gas-price` sets what eth payments have to offer to get into a block, for tests. */
export function addGasPriceRoute(app: FastifyInstance, chains: Chains): void {
  const schema = {
    body: {
      type: 'object',
      required: ['network', 'gasPrice'],
      properties: { network: chainFields.network, gasPrice: { type: 'integer' } },
    },
  };
  app.post<{ Body: { network: NetworkName; gasPrice: number } }>(
    '/gas-price',
    { schema },
    (request, reply) => {
      const { network, gasPrice } = request.body;
      chains.ethereum(network).gasPrice = () => BigInt(gasPrice);
      reply.send({});
    },
  );
}
