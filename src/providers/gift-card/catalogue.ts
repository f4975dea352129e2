/*
 * Turns the service's catalogue, a list of entries for each brand, into one config per brand, and
 * checks the configs that were stored earlier. Both ways pass through `validRecords` with the
 * checks in `BRAND`. Fresh entries are then merged into either a range or a list of fixed amounts.
 * Two more helpers replace the pictures of a brand and tell whether a config can be shown.
 */
import {
  isListOf,
  isNumber,
  isRecordOf,
  isText,
  maybe,
  validRecords,
} from '../../platform/http/valid-records';
import type {
  ActivationFee,
  ApiCardConfig,
  AvailableCardMap,
  CardConfig,
  Discount,
  StoredCardConfig,
} from './gift-card';

const isAmount = maybe(isNumber);
const isWord = maybe(isText);
const isRange = isRecordOf({ min: isNumber, max: isNumber });

/** What the screens rely on, in the catalogue as in what was stored of it. */
const BRAND = {
  currency: isText,
  displayName: isWord,
  brand: isWord,
  logo: isWord,
  icon: isWord,
  cardImage: isWord,
  logoBackgroundColor: isWord,
  defaultClaimCodeType: isWord,
  description: isWord,
  terms: isWord,
  redeemInstructions: isWord,
  redeemUrl: isWord,
  redeemButtonText: isWord,
  website: isWord,
  minAmount: isAmount,
  maxAmount: isAmount,
  discounts: maybe(
    isListOf(isRecordOf<Discount>({ code: isText, type: isText, amount: isNumber })),
  ),
  activationFees: maybe(
    isListOf(isRecordOf<ActivationFee>({ type: isText, amountRange: isRange, fee: isNumber })),
  ),
};

export function validStoredConfigs(cached: Record<string, StoredCardConfig>): StoredCardConfig[] {
  return validRecords<StoredCardConfig>(Object.values(cached), {
    ...BRAND,
    name: isText,
    // Old records may have none.
    currency: isWord,
    supportedAmounts: maybe(isListOf(isNumber)),
  });
}

/** The brands by name, as the app uses them. Only phones offer discounts. */
export function getCardConfigFromApiConfigMap(
  availableCardMap: AvailableCardMap,
  isPhoneShell: boolean,
): StoredCardConfig[] {
  return Object.entries(availableCardMap).flatMap(([name, answer]) => {
    // An answer that is no list counts as empty, so that brand is left out while the others stay.
    const entries = Array.isArray(answer)
      ? validRecords<ApiCardConfig>(answer, { ...BRAND, amount: isAmount })
      : [];
    if (!entries.length) return [];
    const config = getCardConfigFromApiBrandConfig(name, entries);
    return [isPhoneShell ? config : { ...config, discounts: undefined }];
  });
}

function getCardConfigFromApiBrandConfig(name: string, entries: ApiCardConfig[]): StoredCardConfig {
  const [first] = entries;
  // The first entry stands for the brand. Its own `amount` and `type` are cleared, while the fees
  // of all entries are gathered.
  const base = {
    ...first,
    amount: undefined,
    type: undefined,
    name,
    activationFees: entries.flatMap(({ activationFees }) => activationFees ?? []),
  };
  // A range wins over fixed amounts wherever it stands in the list, but only in the first entry's
  // currency, which is the one the config keeps.
  const range = entries.find(
    ({ minAmount, maxAmount, currency }) => (minAmount || maxAmount) && currency === first.currency,
  );
  if (!range) {
    // Entries without an amount, or with 0, add nothing. The comparison is needed because a plain
    // sort compares as text and puts 100 before 25.
    const amounts = entries.flatMap(({ amount, currency }) => (amount && currency ? amount : []));
    return {
      ...base,
      minAmount: undefined,
      maxAmount: undefined,
      supportedAmounts: amounts.sort((a, b) => a - b),
    };
  }
  const { minAmount, maxAmount } = range;
  // A minimum of 0.5 is raised to 1, and null also gives 1, but undefined stays undefined.
  return {
    ...base,
    minAmount: minAmount === undefined ? undefined : Math.max(minAmount ?? 0, 1),
    maxAmount: maxAmount ?? undefined,
  };
}

/** Lets a brand that is no longer sold use pictures that the service keeps for good. */
export function appendFallbackImages(card: StoredCardConfig, host: string): StoredCardConfig {
  if (!card.cardImage || card.cardImage.includes(host)) return card;
  // `Gone & Co` becomes the folder `goneco`.
  const folder = `${host}/gift-cards/assets/${card.name.toLowerCase().replace(/[^a-z0-9]/g, '')}`;
  return {
    ...card,
    cardImage: `${folder}/card.png`,
    icon: `${folder}/icon.svg`,
    logo: `${folder}/logo.svg`,
  };
}

export function filterDisplayableConfig(card: StoredCardConfig): card is CardConfig {
  return !!(card.logo && card.icon && card.cardImage && !card.hidden);
}
