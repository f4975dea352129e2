/** Each with an icon of black lines on 24 x 24. */
export const CATEGORIES = [
  {
    Id: 1,
    Title: 'Food',
    icon: 'M4 9h13v5a6 6 0 0 1-6 6h-1a6 6 0 0 1-6-6ZM17 10h1.5a2.5 2.5 0 0 1 0 5H17M8 3v2.5M12.5 3v2.5',
  },
  { Id: 2, Title: 'Home', icon: 'M4 11l8-7 8 7M6 9.5V20h12V9.5M10 20v-5h4v5' },
  { Id: 3, Title: 'Clothes', icon: 'M8.5 4 3.5 7l2 4 2-1v10h9V10l2 1 2-4-5-3a3.5 3.5 0 0 1-7 0Z' },
  {
    Id: 4,
    Title: 'Books',
    icon: 'M12 6.5C10 5 7 4.5 3.5 5v13.5c3.5-.5 6.5 0 8.5 1.5 2-1.5 5-2 8.5-1.5V5C17 4.5 14 5 12 6.5ZM12 6.5V20',
  },
  { Id: 5, Title: 'Electronics', icon: 'M9 3v5M15 3v5M6 8h12v3a6 6 0 0 1-12 0ZM12 17v4' },
  { Id: 6, Title: 'Travel', icon: 'M4 8h16v11H4ZM9 8V5h6v3M8.5 8v11M15.5 8v11' },
  {
    Id: 7,
    Title: 'Beauty',
    icon: 'M12 3.5c4 4.5 6 7.5 6 10.5a6 6 0 0 1-12 0c0-3 2-6 6-10.5ZM12 17a3 3 0 0 0 3-3',
  },
  {
    Id: 8,
    Title: 'Garden',
    icon: 'M12 21v-9M12 12c0-4 2.5-6.5 7.5-7 .5 5-2.5 7.5-7.5 7ZM12 15c0-3-2-5-6.5-5.5C5 13.5 7.5 15.5 12 15Z',
  },
];

/**
 * One entry of the directory and at the same time the content of the shop's page. The JSON sends
 * name, about and category as company, desc and categoryId, while the goods appear on the page
 * alone. A shop has no id of its own: its address and its picture both follow from the name.
 */
export interface Shop {
  /**
   * The slug is made from it, so a new name moves the shop to another address and gives it another
   * picture. Names have to differ in more than case, digits or punctuation: `Shop 1` and `Shop 2`
   * would both become `shop-`, and the lookup would find only the first of them.
   */
  name: string;
  /**
   * Has no full stop at its end, because the page adds one. The directory sends the text as it
   * stands.
   */
  about: string;
  /**
   * The Id of an entry in CATEGORIES. The type takes any number, so it is the test of the routes
   * that notices a shop in an unknown category, or a category without shops.
   */
  category: number;
  /** What it sells, with its price in USD. */
  goods: Record<string, number>;
}

/**
 * The directory lists the shops in this order, here by category with four in each. The name of an
 * article is both the label on the page and the description sent to the payment service, and as a
 * key it can stand only once in a shop: hence `Cable` and `Another cable`, at the same price.
 */
export const SHOPS: Shop[] = [
  {
    name: 'Oatmoor Ovens',
    about: 'Bread from a wood oven, sent on the day it is baked',
    category: 1,
    goods: { 'Rye loaf': 6.5, 'Box of twelve rolls': 9 },
  },
  {
    name: 'Tindleby Roof Tea',
    about: 'Herbs from six floors up, in small tins',
    category: 1,
    goods: { Mint: 7, 'The green one': 8.5 },
  },
  {
    name: 'Cheesemonger Varn',
    about: 'Hard cheese with patience, soft cheese with haste',
    category: 1,
    goods: { 'Three pieces, surprise': 24 },
  },
  {
    name: 'Quilletbean Roasters',
    about: 'Coffee roasted every Tuesday, also for people who mean decaf',
    category: 1,
    goods: { 'Bag of 250 g': 9.8, 'Bag of 1 kg': 32 },
  },
  {
    name: 'Lampwright Osk',
    about: 'Old lamps with new wires',
    category: 2,
    goods: { 'Desk lamp': 65, 'Ceiling lamp': 120 },
  },
  {
    name: 'Fourleg Addowin',
    about: 'Chairs and tables made of ash, and repairs of those made of anything else',
    category: 2,
    goods: { Stool: 48, Chair: 140 },
  },
  {
    name: 'Plumbuckle Pottery',
    about: 'Cups, bowls and plates that may go into the dishwasher',
    category: 2,
    goods: { Cup: 14, Bowl: 19 },
  },
  {
    name: 'Jessamund Rugs',
    about: 'Rugs woven to measure',
    category: 2,
    goods: { 'Small rug': 88 },
  },
  {
    name: 'Harrowick Knits',
    about: 'Jumpers for people who are always cold',
    category: 3,
    goods: { Jumper: 79, Scarf: 28 },
  },
  {
    name: 'Pellam’s Second Sleeve',
    about: 'Jackets that had a life before, mended and cleaned',
    category: 3,
    goods: { Jacket: 54 },
  },
  {
    name: 'Sockery Undertoe',
    about: 'Only socks. But which socks!',
    category: 3,
    goods: { 'One pair': 8, 'Seven pairs': 45 },
  },
  {
    name: 'Brimblewick Hats',
    about: 'Hats against sun, rain and recognition',
    category: 3,
    goods: { 'Straw hat': 36, 'Felt hat': 62 },
  },
  {
    name: 'Bookmark Wenlatter',
    about: 'Crime novels, new and used, with prices in Norvane only',
    category: 4,
    goods: { 'Crime novel, used': 5, 'Crime novel, new': 15 },
  },
  {
    name: 'Atlas Underfoot',
    about: 'Maps and guides for people who walk',
    category: 4,
    goods: { 'Walking map': 11 },
  },
  {
    name: 'Thimblequarto Press',
    about: 'Poems on good paper, twenty pages at most',
    category: 4,
    goods: { 'This month’s poems': 9 },
  },
  {
    name: 'Noodlewump Comics',
    about: 'Comics for children, and for those who read to them',
    category: 4,
    goods: { 'First volume': 12 },
  },
  {
    name: 'Solderwick Repairs',
    about: 'Phones, radios and coffee machines, repaired while you wait',
    category: 5,
    goods: { 'New battery for a phone': 45 },
  },
  {
    name: 'Cablewick',
    about: 'Every cable that you have ever lost',
    category: 5,
    goods: { Cable: 9, 'Another cable': 9 },
  },
  {
    name: 'Hushwhistle Audio',
    about: 'Headphones and loudspeakers, tried in a quiet room first',
    category: 5,
    goods: { Headphones: 95 },
  },
  {
    name: 'Keyfall Keyboards',
    about: 'Keyboards that sound like rain',
    category: 5,
    goods: { Keyboard: 130 },
  },
  {
    name: 'Hotel Endavalley',
    about: 'Nine rooms, one stove, no television',
    category: 6,
    goods: { 'One night with breakfast': 85 },
  },
  {
    name: 'Slowferry Marnwater',
    about: 'Across the lake by sail, when there is wind',
    category: 6,
    goods: { 'There and back': 16 },
  },
  {
    name: 'Tammerick’s Bicycles',
    about: 'Bicycles to hire, to buy and to have repaired',
    category: 6,
    goods: { 'Hire for a day': 18, 'New tube': 12 },
  },
  {
    name: 'Umbry Underseat Bags',
    about: 'Bags that fit under any seat',
    category: 6,
    goods: { Bag: 58 },
  },
  {
    name: 'Soapery Lindenfoam',
    about: 'Soap by the bar, cut from the block',
    category: 7,
    goods: { 'Bar of soap': 6 },
  },
  {
    name: 'Scissors Ottewyn',
    about: 'Haircuts without small talk, if you like',
    category: 7,
    goods: { Haircut: 30 },
  },
  {
    name: 'Tolliverne Massage',
    about: 'Massages for backs that sit too much',
    category: 7,
    goods: { 'Half an hour': 38 },
  },
  {
    name: 'Balmorrowe Creams',
    about: 'Creams for hands that work outside',
    category: 7,
    goods: { 'Hand cream': 11 },
  },
  {
    name: 'Quenbury Seeds',
    about: 'Seeds of old kinds of vegetables, with advice on the back',
    category: 8,
    goods: { 'Five bags of seeds': 13 },
  },
  {
    name: 'Mossgrothe Pots',
    about: 'Plants for rooms without much light',
    category: 8,
    goods: { Fern: 17 },
  },
  {
    name: 'Spadewright Hollin',
    about: 'Garden tools, sharpened for life',
    category: 8,
    goods: { Spade: 49, 'Pruning knife': 27 },
  },
  {
    name: 'Hive Seventeen Orrelby',
    about: 'Honey, wax and everything a beginner needs for bees',
    category: 8,
    goods: { 'Jar of honey': 9.5 },
  },
];

/** The name as it stands in addresses. */
export function slugOf({ name }: Shop): string {
  // Lower case has to come first, since the pattern keeps only a to z and would turn capitals into
  // hyphens. A run of other characters becomes a single hyphen: `Pellam’s Second Sleeve` gives
  // `pellam-s-second-sleeve`. Digits and accented letters count as other characters, and a run at
  // either end leaves a hyphen there. The routes compare this result with the slug in the address,
  // so a change here changes the addresses of the shops and, as the slug seeds the drawing, their
  // pictures.
  return name.toLowerCase().replace(/[^a-z]+/g, '-');
}
