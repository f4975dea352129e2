/** The codes by which the card networks class merchants, by the icon of their trade. */
const CODES = {
  medical: '742 5047 5122 5912 8011 8021 8031 8041-8044 8049 8050 8062 8071 8099 8734',
  plant: '763 780 5193 5261 5992',
  repair: '1520 1711 1731 1740 1750 1761 1771 1799 5039 5198-5200 5211 5231 6399 6513',
  books: '2741 2791 5192 5815 5942 8211 8220 8241 8244 8249 8931',
  clean: '2842',
  airplane: '3000-3299 4511 4582 4722 4723',
  car: '3351-3441 4011 4111 4112 4119 4121 4131 4214 4784 4789 4812 5013 5511 5521 5531-5533 5599 7395 7399 7512 7523 7531 7534 7535 7538 7542 8675',
  hotel: '3501-3790 3816 3835 7011 7012',
  bus: '4215 5271',
  default:
    '4225 5021 5046 5051 5065 5072 5074 5085 5099 5111 5131 5251 5592 5598 5681 5697-5699 5712-5714 5718 5719 5722 5817 5818 5832 5931-5933 5935 5937 5943 5947-5950 5960 5963 5973 5975-5978 5993 7217 7299 7311 7321 7349 7394 7623 7629 7692 7699 9399 9405 9700-9702 9950',
  boat: '4411 4457 4468 5551',
  telephone: '4814 4815 5962 5964-5969',
  computer: '4816 5044 5045 5732 5734 5816 7332 7338 7372 7375 7379',
  money: '4821 4829 5999 6010-6012 6051 6211 6300 6381 7276 7800-7802 7829 7997',
  television: '4899 7622',
  gas: '4900 5169 5172 5541 5542 5983',
  'diamond-ring': '5094',
  shirt: '5137 5611 5621 5631 5641 5651 5655 5691 7210 7211 7216 7296',
  shoes: '5139 5661',
  purchase: '5300 5309-5311 5331 5399 5997',
  food: '5411 5422 5441 5451 5462 5499 5811 5812 5814',
  motorcycle: '5561 5571',
  music: '5733 5735 7911 7932',
  cocktail: '5813 5921 5996',
  bicycle: '5940 5941',
  clock: '5944',
  toy: '5945',
  camera: '5946 7221 7333',
  mail: '5961 9402',
  art: '5970 5971',
  coins: '5972 7995',
  newspaper: '5994',
  pet: '5995',
  tent: '5998',
  park: '7032 7033',
  scissors: '7230',
  shoe: '7251',
  sadface: '7261',
  'smiley-face': '7273 7297 7298',
  people: '7277 7278 7339 7361 7392 7991 7999 8299 8351 8398 8641 8651 8661 8699',
  bug: '7342',
  search: '7393',
  truck: '7511 7513 7519 7549',
  watch: '7631',
  furniture: '7641',
  film: '7832 7841',
  ticket: '7922 7929 7996 7998',
  bowling: '7933',
  football: '7941',
  golf: '7992',
  game: '7993 7994',
  law: '8111 9211 9222 9223 9311',
  tree: '8911',
  suitcase: '8999',
};

/**
 * The keys of CODES make up the type, so a new trade added there widens it without another edit.
 * The top-up icon is added by hand since no merchant code leads to it, only the entry 'xq001'
 * below.
 */
export type MerchantIcon = keyof typeof CODES | 'bitcoin-topup';

/** By merchant category code, and by the two categories of what isn't bought from a merchant. */
export const iconMap: ReadonlyMap<string, MerchantIcon> = new Map([
  ['xq001', 'bitcoin-topup'],
  ['xq002', 'default'],
  ...Object.entries(CODES).flatMap(([icon, codes]) =>
    readCodes(codes).map((code) => [code, icon as MerchantIcon] as const),
  ),
]);

/** "742 3000-3299": single codes and ranges. */
function readCodes(text: string): string[] {
  // Called while the module loads, from above its own declaration, which works because function
  // declarations are hoisted; a const arrow function here would throw at start. Codes must be
  // parted by exactly one blank: a second one would leave an empty part, which Number turns into
  // 0, and so add a code '0'.
  return text.split(' ').flatMap((range) => {
    // "8041-8044" gives first 8041 and last 8044. "742" has no second part, so last falls back to
    // 742 and the range holds one code.
    const [first, last = first] = range.split('-').map(Number);
    // Both ends count: 8044 - 8041 + 1 = 4 codes, '8041' to '8044'. A range written backwards
    // gives a length below one and so vanishes without an error. Going through numbers also drops
    // leading zeros, so the key is '742' and a lookup of '0742' finds nothing.
    return Array.from({ length: last - first + 1 }, (_, i) => String(first + i));
  });
}
