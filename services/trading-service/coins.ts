import { DOLLARS } from '../rates/rates';

/** A coin of the market. Names and ids are what clients know it by, so they stay. */
export interface Coin {
  symbol: string;
  id: number;
  /** The middle of its price. */
  dollars: number;
  color: string;
}

const coin = (symbol: string, id: number, dollars: number, color: string): Coin => ({
  symbol,
  id,
  dollars,
  color,
});

/** The first comes first in every list. Those that wallets hold have the prices of the wallets. */
export const COINS: readonly Coin[] = [
  coin('BTC', 1, DOLLARS.btc, '#f7921a'),
  coin('ETH', 3, DOLLARS.eth, '#5f6fd6'),
  coin('NVX', 76, DOLLARS.nvx, '#2b8fcb'),
  coin('BNB', 4, 865, '#d9a514'),
  coin('XRP', 5, 2.34, '#3d4a5c'),
  coin('SOL', 6, 172, '#7b4fe0'),
  coin('TRX', 7, 0.292, '#c8323c'),
  coin('DOGE', 8, 0.187, '#b5993a'),
  coin('ADA', 9, 0.624, '#2a5fc4'),
  coin('BCH', 10, DOLLARS.bch, '#2fa866'),
  coin('LINK', 11, 16.9, '#3c62d6'),
  coin('XLM', 12, 0.284, '#4b5568'),
  coin('AVAX', 13, 18.6, '#d8434a'),
  coin('LTC', 14, 94.5, '#5a7fae'),
  coin('SHIB', 15, 0.00000982, '#dc6a2c'),
  coin('DOT', 16, 2.87, '#cf2f7c'),
  coin('UNI', 17, 6.21, '#d6478f'),
  coin('NEAR', 18, 2.16, '#2c9c86'),
  coin('AAVE', 19, 214, '#8a62b8'),
  coin('ETC', 20, 15.4, '#3a9a5c'),
  coin('ATOM', 21, 3.02, '#4d5a94'),
  coin('ALGO', 22, 0.178, '#56606e'),
  coin('VET', 23, 0.0169, '#2f9fd0'),
  coin('FIL', 24, 1.56, '#3b86d8'),
  coin('XTZ', 25, 0.594, '#3470d8'),
  coin('SAND', 26, 0.208, '#2c9fd8'),
  coin('MANA', 27, 0.231, '#dd5a50'),
  coin('GRT', 28, 0.0614, '#6a54d0'),
  coin('BTT', 29, 0.000000512, '#5d5f74'),
];

/** The twenty greatest as a whole. Its price is what is traded of them in a day. */
export const TOP20: Coin = coin('TOP20', 1653, 92_400_000_000, '#22378c');

/** Coins that exchanges hold for their customers. */
export const HOT_WALLETS: readonly { exchange: string; id: number; amounts: object }[] = [
  {
    exchange: 'BHW',
    id: 2000,
    amounts: {
      BTC: 248_000,
      ETH: 1_920_000,
      XRP: 1_700_000_000,
      BNB: 4_400_000,
      SOL: 11_300_000,
      DOGE: 4_900_000_000,
      LTC: 5_100_000,
      NVX: 96_000_000,
    },
  },
  {
    exchange: 'Nexo',
    id: 3000,
    amounts: { BTC: 9_600, ETH: 154_000, XRP: 131_000_000, BCH: 412_000, LINK: 8_900_000 },
  },
];
