/**
 * Holds the fixed content from which posts are made: the categories as clients receive them, and
 * the texts that refer to them by id. A text has neither an id nor a date. The post with number
 * `id` shows the text at `id % TEXTS.length`, so 29411 with 36 texts gives index 35, the last one.
 * At 17 hours a post, a text comes back after 612 hours, or 25.5 days, under a new id. Adding,
 * removing or moving a text therefore changes what existing ids show, and the number of texts is
 * also the number of posts on the site.
 */
export const CATEGORIES = [
  { id: 2, name: 'Norvane' },
  { id: 3, name: 'Your wallet' },
  { id: 5, name: 'Staying safe' },
  { id: 8, name: 'How it works' },
  { id: 13, name: 'Shops' },
  { id: 21, name: 'Community' },
];

/**
 * What a post takes over from its text; the id and both dates are worked out from the time. Each
 * paragraph is wrapped in a paragraph element and otherwise left as written, so inline markup
 * works, while a literal ampersand or angle bracket has to be written as an entity. A search looks
 * through the title and this markup together, in small letters, so it also finds the names of
 * tags: `strong` matches a text that uses the tag, even if no reader sees the word. A category id
 * without an entry in `CATEGORIES` would raise no error, but clients could not name it.
 */
interface Text {
  /**
   * Goes out as the title of the record and also into the hint below the neighbouring post, where
   * it becomes part of the markup without being escaped. So it has to read the same as plain text
   * and as markup, which holds for letters, commas, colons and typographic quotes, but not for an
   * ampersand or angle brackets.
   */
  title: string;
  /** By their ids. The first one is the main one. */
  categories: number[];
  /** As markup. */
  paragraphs: string[];
}

/** What the site tells, over and over. So nothing here may age. */
export const TEXTS: Text[] = [
  {
    title: 'Three minutes that save your coins: write the phrase down',
    categories: [5, 3],
    paragraphs: [
      'Phones fall into lakes. Laptops are left on trains. Neither is a reason to lose money, as long as the recovery phrase of your key lies on paper somewhere else.',
      'Take a pen, open the backup of your key, and write the words down <strong>in their order</strong>. Then let the app ask you for them. That is all there is to it, and it takes about three minutes.',
      'Don’t take a picture of the words, and don’t mail them to yourself. Both end up on computers that you have never seen.',
    ],
  },
  {
    title: 'What a payment costs, and who gets the money',
    categories: [8],
    paragraphs: [
      'Every payment carries a fee. It goes to whoever puts the payment into a block, not to the app and not to the receiver.',
      'In Bitcoin the fee follows the <em>size</em> of a payment, not its amount. Ten small coins that you were paid before take more room than one large one. That is why sending a little can cost as much as sending a lot.',
      'When many people pay at once, those who offer more per byte go first. If you can wait until tonight, choose a lower level and keep the difference.',
    ],
  },
  {
    title: 'The bakery that takes Norvane before sunrise',
    categories: [13, 21],
    paragraphs: [
      'At half past five the first trays come out of the oven, and the first customers are taxi drivers. “They have no change, and neither do I at that hour,” says the baker. “So they scan.”',
      'A tablet beside the till shows the price as a code. The drivers point their phones at it, slide, and leave with warm rolls. By the time the next one has parked, the payment is there.',
      'Her advice to other shops: put the code where the light doesn’t shine on it.',
    ],
  },
  {
    title: 'One wallet, three people, two signatures',
    categories: [3, 8],
    paragraphs: [
      'A sports club, a family, a small firm: there is money that belongs to several people. A shared wallet makes that a rule instead of a promise.',
      'With <strong>two of three</strong>, any two members can pay and none can do it alone. One of you proposes a payment, the others see it on their phones, and as soon as the second has signed it is sent.',
      'Should one phone get lost, the other two still reach the money. Should two get lost, you need the recovery phrase of one of them. So everyone writes down their own.',
    ],
  },
  {
    title: 'Why your address changes after each payment',
    categories: [3, 8],
    paragraphs: [
      'You send a friend your address on Monday, look at it again on Thursday, and it is another one. Nothing is wrong.',
      'Everybody can read what an address has received. With a new one for each payment, the friend who paid for the pizza does not also learn about your salary.',
      'Old addresses go on working for good. All of them lead to the same wallet, and all of them come from the same recovery phrase.',
    ],
  },
  {
    title: 'Nobody from support needs your words',
    categories: [5],
    paragraphs: [
      'The message is polite. It knows the name of your wallet app, speaks of an “urgent validation” and asks for your recovery phrase. Whoever sent it wants your coins, and has no other way to get at them.',
      'There is exactly one place where the words belong: the import page of a wallet that you opened yourself. No person, no form and no chat ever needs them.',
      'If you have given them away, be quick: make a new key and send everything there. The old phrase is worth nothing once its wallets are empty.',
    ],
  },
  {
    title: 'Norvane in ten sentences',
    categories: [2],
    paragraphs: [
      'Norvane is money that moves from person to person. No company has to agree. A payment is signed on your phone, and the network checks the signature. Everybody can look at the list of payments. Nobody can change what is written there.',
      'Your wallet holds no coins, only the keys to them. Who has the keys has the money. So keep them, and keep a copy on paper. Start with an amount that you would carry in your pocket. The rest you learn by paying for a coffee.',
    ],
  },
  {
    title: 'Unconfirmed, and what to do about it: nothing',
    categories: [8, 3],
    paragraphs: [
      'A payment shows up within seconds, marked as unconfirmed. It has been signed and sent, and now waits for a place in a block.',
      'For a coffee that is enough. For a car, wait for some blocks: each one on top makes it harder to turn the payment back.',
      'If it takes hours, its fee was too low for a busy day. It will be written down when things calm down, or it falls out of the queue and the money is yours again.',
    ],
  },
  {
    title: 'A market where the stalls share one wallet',
    categories: [21, 13],
    paragraphs: [
      'Every second Saturday, nineteen stalls stand around the old fountain. They share the power, the waste bins and, for a year now, a wallet for the rent of the square.',
      'Each stall pays its part in Norvane. Four people hold the keys, and three must agree before the rent goes out. “Before, one of us had a tin box and bad dreams,” says the cheesemonger.',
    ],
  },
  {
    title: 'Reading an address before you pay it',
    categories: [5, 3],
    paragraphs: [
      'There are programs that wait for you to copy an address, and put another one into its place. The payment then goes to a stranger, and it cannot be called back.',
      'So compare before you slide: the first six characters, the last six, and some in the middle. It takes five seconds.',
      'Better still, scan the code, or save people whom you pay often in the address book.',
    ],
  },
  {
    title: 'How many decimals does a coin have?',
    categories: [8, 2],
    paragraphs: [
      'The smallest part of a bitcoin is a hundred-millionth. Ether can be cut into far smaller pieces, with eighteen digits behind the point.',
      'Inside, wallets count these smallest parts, in whole numbers. Nothing is ever lost by rounding. What you see on the screen is only a comfortable way to write it.',
    ],
  },
  {
    title: 'Paper wallets: how to empty them well',
    categories: [3, 5],
    paragraphs: [
      'Somebody gave you a printed key with a little money on it? Scan it with the app, and sweep it: all that it holds moves into a wallet of yours.',
      'Then treat the paper as what it is now, waste paper. A printed key that somebody else has made may well be known to somebody else.',
    ],
  },
  {
    title: 'The bookshop with a shelf for Norvane readers',
    categories: [13],
    paragraphs: [
      'It began as a joke: a shelf of crime novels, each about stolen money, with prices in Norvane only. It is now the shelf that sells best.',
      'The shop writes the prices new each morning, with chalk. “People like to see that a price is alive,” says the owner. Who pays this way also gets a bookmark with twelve empty lines. What for, he leaves to his customers.',
    ],
  },
  {
    title: 'A password for your key, and what it does not do',
    categories: [5, 3],
    paragraphs: [
      'The app can lock a key with a password. Then somebody who holds your unlocked phone can look at your wallets, but can’t pay.',
      'The password does not replace the recovery phrase. If you forget it, the phrase brings your wallets back. If you lose the phrase too, nobody can help you, and that includes everyone who worked on the app.',
    ],
  },
  {
    title: 'Twelve words, and more keys than grains of sand',
    categories: [8],
    paragraphs: [
      'The words of a recovery phrase come from a fixed list of 2,048. Twelve of them hold 128 bits of chance and a small check, so that most typing errors are noticed.',
      'How much is that? If every person on earth tried a billion phrases a second, they would still be at it when the sun has burnt out.',
      'This only holds for words that were <em>drawn</em>. Twelve words that you like are guessed within an afternoon.',
    ],
  },
  {
    title: 'Meet the people who translate',
    categories: [21],
    paragraphs: [
      'What is a “fee” in a language whose word for it also means “fine”? Translators spend an astonishing part of their evenings on such questions.',
      'They meet once a month, mostly on screen, sometimes in a kitchen. New faces are welcome. You need no technical knowledge, but an ear, and some patience with the word “wallet”.',
    ],
  },
  {
    title: 'Paying an invoice: the clock at the top is for the price',
    categories: [13, 3],
    paragraphs: [
      'A shop that asks for 25 dollars in Norvane has to fix a price in coins for a while. That is what the clock on an invoice is for, usually fifteen minutes.',
      'The wallet fills in amount and address by itself. If the clock has run out, don’t pay to the old address: ask for a new invoice.',
    ],
  },
  {
    title: 'Bitcoin Cash has two ways to write an address',
    categories: [8],
    paragraphs: [
      'Old addresses of Bitcoin Cash look just like those of Bitcoin. That led to payments in the wrong coin, so a new way of writing came up, in small letters and with a check of its own.',
      'Both mean the same place. Show the new one to whoever pays you, and be careful with the old one.',
    ],
  },
  {
    title: 'The repair café fixes toasters and lost wallets',
    categories: [21, 5],
    paragraphs: [
      'On Thursdays a retired teacher sits between a lathe and a box of fuses. Her sign says “Phrases, backups, fear of both”.',
      'She never looks at the words. People sit behind a screen with their own phone, their own paper and a cup of tea, and she explains from the other side. “Most of them only need somebody who isn’t in a hurry.”',
    ],
  },
  {
    title: 'Why ether needs gas',
    categories: [8],
    paragraphs: [
      'In Ethereum, a fee has two parts: how much work a payment makes, which is called gas, and what you offer for each unit of it.',
      'A plain payment always needs the same 21,000 units. So its fee depends on the price alone, and that changes with the crowd. The amount that you send makes no difference.',
    ],
  },
  {
    title: 'Several wallets from one key',
    categories: [3],
    paragraphs: [
      'Rent, holidays, presents: many people keep their money in jars. Wallets can do the same. Add as many as you like to one key, and name them.',
      'They share a recovery phrase, so there is still only one sheet of paper to look after. What differs is what they are for, and what each of them shows to others.',
    ],
  },
  {
    title: 'A hotel at the end of the valley',
    categories: [13],
    paragraphs: [
      'The card reader needs a good line, and the valley has a bad one. A payment in Norvane is small enough to get through even when the weather is in the way.',
      'Guests pay at breakfast. The host asks them to bring their own wallet, boots, and a book, since there is nothing else to do in the evening. He says it with pride.',
    ],
  },
  {
    title: 'Try it with play money first',
    categories: [2, 3],
    paragraphs: [
      'There is a second network on which coins are worth nothing. Everything works the same there: addresses, fees, confirmations, shared wallets.',
      'Make a wallet for the test network, get some coins from a faucet, and send them around. Mistakes are free. Only don’t mix the two up: the wallets of the test network are drawn in grey.',
    ],
  },
  {
    title: 'What a block is',
    categories: [8],
    paragraphs: [
      'Think of a ledger with numbered pages. Every page holds some hundred or thousand payments, and begins with a fingerprint of the page before.',
      'Who changes a letter on an old page changes its fingerprint, and then no later page fits any more. That is the whole trick, and it is the reason why nobody has to guard the ledger.',
    ],
  },
  {
    title: 'Moving to a new phone without holding your breath',
    categories: [3, 5],
    paragraphs: [
      '<strong>Before:</strong> check that you have the recovery phrase of each key. The app tells how many keys there are.',
      '<strong>Then:</strong> install the app on the new phone, choose to import, and type the words. Your wallets appear with their history. Names may be missing; those you give anew.',
      '<strong>After:</strong> look at the balances on both phones. Only when they agree, delete the wallets from the old one.',
    ],
  },
  {
    title: 'The choir that sings for coins',
    categories: [21],
    paragraphs: [
      'Forty voices, no hall, and a code on a music stand. The choir sings where people wait: at stations, at the ferry, once in front of a tax office.',
      'What comes in pays for the sheet music. The wallet is public, and on the website you can see how much each concert brought. The tax office holds the record.',
    ],
  },
  {
    title: 'Lock the app, not only the phone',
    categories: [5],
    paragraphs: [
      'You hand your phone over to show a picture, and somebody swipes once too often. With a PIN or your finger on the app, that is the end of the story.',
      'Set it up in the settings. The lock hides what you own as well, also in the overview of open apps.',
    ],
  },
  {
    title: 'Change, and why you get it',
    categories: [8, 3],
    paragraphs: [
      'You were once paid 10 and now want to pay 3. Bitcoin works like notes here: the whole 10 goes out, 3 to the receiver and the rest back to you, to a fresh address.',
      'That is why a payment lists more than one address, and why somebody who looks at it can’t tell at once which part was the price.',
    ],
  },
  {
    title: 'What our network did this season',
    categories: [2, 21],
    paragraphs: [
      'More shops, more test payments than ever, and one evening on which everything was slow. The people who run the network met to talk about all three.',
      'The slow evening had a simple cause: a full disk. The machines now tell a day ahead. The full protocol is long and has a chapter on sandwiches.',
    ],
  },
  {
    title: 'Giving coins to a child',
    categories: [21, 3],
    paragraphs: [
      'A wallet that two of you must sign for makes good pocket money. The child proposes what to buy, you look at it together, and both of you slide.',
      'Write the recovery phrase down together, too. It is a fine moment to explain why some secrets are kept on paper.',
    ],
  },
  {
    title: 'Tea, grown on a roof, paid by phone',
    categories: [13],
    paragraphs: [
      'Six floors up, between chimneys, grow mint, verbena and something that the gardener only calls “the green one”.',
      'She sells in small tins, to people who climb the stairs. For those who don’t, there is the shop directory, and a parcel that smells of summer. Half of the orders are now paid in Norvane.',
    ],
  },
  {
    title: 'Prices move. Your coins do not',
    categories: [2],
    paragraphs: [
      'The amount in dollars beside your balance changes all day. The number of your coins doesn’t. It only changes when you pay or get paid.',
      'If the dollars make you nervous, hide the balance with the eye at the top of the screen. And never put in what you need next month.',
    ],
  },
  {
    title: 'Leave a note with your payments',
    categories: [3],
    paragraphs: [
      '“To whom did I send 14.20 in March?” Answer that question while you still know: write a note when you pay.',
      'Notes are encrypted. The members of a shared wallet can read them, and nobody else.',
    ],
  },
  {
    title: 'A bicycle workshop counts in three coins',
    categories: [13, 21],
    paragraphs: [
      'New tubes in Norvane, spare parts in Bitcoin, and once a whole cargo bike in ether: the workshop under the railway bridge takes what its customers have.',
      'In the evening they write all of it into one book, in the currency of the landlord. “He is the last one who doesn’t scan,” says the apprentice. “We’re working on him.”',
    ],
  },
  {
    title: 'Links that want to be clicked',
    categories: [5],
    paragraphs: [
      'A wallet app never asks you by mail to log in. It has no login. Whoever sends you such a link has copied the looks of something you trust.',
      'Type addresses of websites yourself, and install apps only from where you always do. If a page promises to double your coins, it means its own.',
    ],
  },
  {
    title: 'Ask us anything: the evening with the long table',
    categories: [21, 2],
    paragraphs: [
      'Sixty people, one table, and no slides. The first question was “Where is my money when my phone is off?”, the last one “Is there more soup?”.',
      'The answer to the first: where it always is, in the ledger that everybody keeps. Your phone only holds the key. The answer to the last was yes.',
    ],
  },
];
