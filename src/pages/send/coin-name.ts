/** By coin code in capitals. */
export const CoinName: Record<string, string> = {
  BTC: 'Bitcoin',
  BCH: 'Bitcoin Cash',
  ETH: 'Ethereum',
  NVX: 'Norvane',
};
