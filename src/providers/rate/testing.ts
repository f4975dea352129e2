import { env } from '../../environments/environment';

const { btc, bch, nvx, eth } = env.ratesAPI;

/** The sources of the rates with round figures: `vi.stubGlobal('fetch', new RateSources().fetch)`. */
export class RateSources {
  /** By address. Requests for one that is missing fail. */
  readonly answers: Record<string, unknown> = {
    [btc]: listOf(40_000),
    [bch]: listOf(400),
    [eth]: listOf(3000),
    [nvx]: { rate: 0.00002 },
  };
  readonly requests: string[] = [];

  readonly fetch = async (url: string): Promise<Response> => {
    this.requests.push(url);
    await Promise.resolve();
    return url in this.answers
      ? Response.json(this.answers[url])
      : new Response('', { status: 503 });
  };
}

function listOf(dollars: number) {
  return [
    { code: 'USD', name: 'US Dollar', rate: dollars },
    { code: 'EUR', name: 'Euro', rate: dollars * 0.9 },
    { code: 'AUD', name: 'australian Dollar', rate: 0 },
  ];
}
