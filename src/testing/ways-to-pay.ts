/*
 * Drives the app's payment pages without a screen, so that a test can run the same checks on every
 * entry of `WAYS`. Such an entry works in three steps: the first call readies money and accounts,
 * the function it gives begins an order, and that order opens a page and gives the function that
 * approves it. The steps share `stage`, which the hooks of `setStage` fill, so they must run
 * inside a test. Mocked alerts, sheets and modals note the outcome in its two flags, and `ready`
 * watches these beside the page itself.
 */
import type { Type } from '@angular/core';
import { env } from '../environments/environment';
import type { Wallet } from '../models/wallet';
import { ActionSheetProvider } from '../providers/action-sheet/action-sheet.provider';
import { AppProvider } from '../providers/app/app.provider';
import { CoinbaseProvider } from '../providers/coinbase/coinbase.provider';
import { ask } from '../providers/coinbase/records';
import { NavigationProvider } from '../providers/navigation/navigation.provider';
import { OverlayProvider } from '../providers/overlay/overlay.provider';
import { ProfileProvider } from '../providers/profile/profile.provider';
import { RateProvider } from '../providers/rate/rate.provider';
import { WalletProvider } from '../providers/wallet/wallet.provider';
import { enableSwaps, linkCard, logInToSwaps } from './accounts';
import { createPage } from './create-page';
import { TestDevice, TestUser } from './device';
import { fundWallet } from './funds';
import { LocalServices } from './local-services';
import { SellCoinbasePage } from '../pages/integrations/coinbase/sell-coinbase/sell-coinbase.page';
import { ConfirmCardPurchasePage } from '../pages/integrations/gift-cards/confirm-card-purchase/confirm-card-purchase.page';
import { ConfirmInvoicePage } from '../pages/integrations/invoice/confirm-invoice/confirm-invoice.page';
import { QuenroCardTopUpPage } from '../pages/integrations/quenro-card/quenro-card-top-up/quenro-card-top-up.page';
import { ShapeshiftConfirmPage } from '../pages/integrations/shapeshift/shapeshift-confirm/shapeshift-confirm.page';
import { ConfirmPage } from '../pages/send/confirm/confirm.page';

/** A device whose user pays in every way that there is, at the real local services. */
export const stage = {
  services: undefined as unknown as LocalServices,
  device: undefined as unknown as TestDevice,
  payerId: '',
  /** The finish screen says that the payment was made. */
  isToldOf: false,
  /** Or the user was told why not. */
  isRefused: false,
};

class Payer extends TestUser {
  /**
   * The inherited answer would be no when the app offers to protect a key, because `password` is
   * empty here.
   */
  override showConfirm(): Promise<boolean> {
    return Promise.resolve(true);
  }

  /**
   * Any alert counts as a refusal. The text is kept before the title, since it says more: for
   * 'Error' with 'No funds', `alerts` gets 'No funds', where the parent would keep 'Error'.
   */
  override showAlert(title: string | null, text = ''): Promise<void> {
    stage.isRefused = true;
    return super.showAlert(text || title);
  }
}

/** Prepares the whole file that calls it. */
export function setStage(): void {
  beforeAll(async () => {
    stage.services = await LocalServices.start();
    // The exchange is asked every eight seconds.
    const { setTimeout } = globalThis;
    // Waits of a second or more run fifty times faster, so 8000 ms become 160 ms, while 999 ms
    // stay as they are. The real function is taken out beforehand, or the stub would call itself.
    vi.stubGlobal('setTimeout', (work: () => void, time = 0, ...values: []) =>
      setTimeout(work, time < 1000 ? time : time / 50, ...values),
    );
  });
  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    // Clears what the previous test left, as `stage` lives as long as the file.
    stage.isToldOf = stage.isRefused = false;
    stage.device = await TestDevice.start(new Payer());
    await prepareDevice();
  });
  afterEach(async () => {
    // Called without faults, this replaces those a test has set, so the next test starts with
    // none.
    await stage.services.fail();
    stage.device.stop();
  });
  afterAll(() => stage.services.leave());
}

/** Also after each restart. */
export async function prepareDevice(): Promise<void> {
  // The spies and settings sit on the provider instances of one app. A restart builds new
  // instances, which know nothing of them.
  const sheets = stage.device.get(ActionSheetProvider);
  // Reports its dismissal as soon as someone listens, so code that waits for the user to close a
  // sheet goes on at once.
  const sheet = { present: vi.fn(), onDidDismiss: (done: () => void) => done() } as never;
  vi.spyOn(sheets, 'createInfoSheet').mockImplementation((type) => {
    // A sheet about the miner fee is no refusal; any other type is. The `||=` keeps a refusal that
    // was noted before.
    stage.isRefused ||= !type.startsWith('miner-fee');
    return sheet;
  });
  vi.spyOn(sheets, 'createWalletSelector').mockReturnValue(sheet);
  // Any modal is taken for the finish screen. Both promises are already resolved, so a page that
  // awaits its opening or closing isn't held up.
  vi.spyOn(stage.device.get(OverlayProvider), 'openModal').mockImplementation(() => {
    stage.isToldOf = true;
    return { opened: Promise.resolve(), closed: Promise.resolve({}) } as never;
  });
  stage.device.get(NavigationProvider).root = { setRoot: () => Promise.resolve() } as never;
  stage.device.get(AppProvider).servicesInfo = env.services;
  await stage.device.get(RateProvider).whenRatesAvailable('btc');
}

async function fundPayer(): Promise<void> {
  // Three payments rather than one, 15,000,000 base units in all, give the wallet separate
  // outputs. A payment that spends one of them leaves the others.
  const amounts = [5_000_000, 5_000_000, 5_000_000];
  const wallet = await fundWallet(stage.device, stage.services, 'btc', ...amounts);
  stage.payerId = wallet.id;
}

export function payer(): Wallet {
  // Looked up by id at each call, because a restart replaces the wallet objects while the id stays
  // valid.
  return stage.device.get(ProfileProvider).getWallet(stage.payerId)!;
}

function create<Page>(type: Type<Page>, params: object): Page {
  // A refusal belongs to one page, so a new page starts without it. `isToldOf` isn't touched here
  // and lasts until the next `beforeEach`, unless a test resets it.
  stage.isRefused = false;
  const go = () => Promise.resolve();
  const stack = {
    leave: () => Promise.resolve(true),
    pop: go,
    popToRoot: go,
    push: go,
    // Together with `isOnTop`, this tells the page that nothing covers it, while the moves above
    // lead nowhere.
    isAbove: () => Promise.resolve(false),
    isOnTop: () => Promise.resolve(true),
  };
  return createPage(stage.device, type, stack, params).instance;
}

/** The page can be approved, or has told by itself how the payment ended. */
async function ready(canApprove: () => unknown): Promise<void> {
  // The check is repeated until it passes. The flags are part of it because a page that refuses,
  // or finds its payment done, may never become ready to approve, and the wait would then run out.
  await vi.waitFor(() => expect(stage.isToldOf || stage.isRefused || canApprove()).toBeTruthy());
}

/** Opens a page for one thing to pay, once more at each call. Gives how it is approved. */
export type Order = () => Promise<() => Promise<unknown>>;

/** Each gets ready on a new stage.device, and begins a new order at each call. */
export const WAYS: Record<string, () => Promise<() => Promise<Order>>> = {
  address: async () => {
    await fundPayer();
    const payee = await stage.device.createWallet({ coin: 'btc' });
    return async () => {
      // Asked for once per order, so opening the same order again pays the same address, while a
      // new order asks anew.
      const toAddress = await stage.device.get(WalletProvider).getAddress(payee, true);
      return async () => {
        const page = create(ConfirmPage, { coin: 'btc', toAddress, amount: 100_000 });
        // `createPage` leaves the hooks to its caller, so they are called by hand here and in the
        // other ways.
        page.ionViewWillEnter();
        page.onWalletSelect(payer());
        await ready(() => page.canApprove());
        return () => page.approve();
      };
    };
  },
  invoice: async () => {
    await fundPayer();
    return async () => {
      const url = await stage.services.createInvoice(50);
      return async () => {
        // The invoice is made once per order but read at each opening, so a page opened again sees
        // its present state, such as paid.
        const invoiceData = await stage.services.readInvoice(url);
        const page = create(ConfirmInvoicePage, { invoiceData, invoiceId: invoiceData.id });
        page.ngOnInit();
        page.ionViewWillEnter();
        await ready(() => page.totalAmountStr());
        return () => page.buyConfirm();
      };
    };
  },
  'gift card': async () => {
    await fundPayer();
    const params = { cardName: 'Tavrello', amount: 25, currency: 'USD' };
    // Nothing is made ahead for an order here, so beginning one merely hands over the function
    // that opens the page.
    return () =>
      Promise.resolve(async () => {
        const page = create(ConfirmCardPurchasePage, params);
        page.ngOnInit();
        page.onWalletSelect(payer());
        await ready(() => page.details());
        return () => page.buyConfirm();
      });
  },
  'top-up': async () => {
    await fundPayer();
    const params = {
      id: await linkCard(stage.device, stage.services),
      amount: 25,
      currency: 'USD',
      useSendMax: false,
    };
    return () =>
      Promise.resolve(async () => {
        const page = create(QuenroCardTopUpPage, params);
        page.ionViewWillEnter();
        // The wallet is chosen only after the page has its card, which arrives some time after the
        // page is entered.
        await vi.waitFor(() => expect(page['card']()).toBeDefined());
        page.onWalletSelect(payer());
        await ready(() => page.details());
        return () => page.topUpConfirm();
      });
  },
  swap: async () => {
    await fundPayer();
    const toWalletId = (await stage.device.createWallet({ coin: 'bch' })).id;
    await enableSwaps(stage.device);
    await logInToSwaps(stage.device);
    // The amount is in whole coins, unlike the base units of `address`: 0.002 btc are 200,000 base
    // units, well within what `fundPayer` provides.
    const params = { id: stage.payerId, toWalletId, amount: 0.002, useSendMax: false };
    return () =>
      Promise.resolve(async () => {
        // Repeated at each opening, since a restart brings new providers and `prepareDevice` sets
        // `servicesInfo` back to `env.services`.
        await enableSwaps(stage.device);
        const page = create(ShapeshiftConfirmPage, params);
        await page.ionViewDidEnter();
        await ready(() => page.prepared());
        return () => page.confirmTx();
      });
  },
  sale: async () => {
    await fundPayer();
    const coinbase = stage.device.get(CoinbaseProvider);
    coinbase.setCredentials();
    // The login gives back a code and a state, and `getToken` needs both from the same login.
    const { code, state } = await stage.services.logIn(coinbase.getOauthCodeUrl());
    await ask((cb) => coinbase.getToken(code, state, cb));
    return () =>
      Promise.resolve(async () => {
        // The provider is fetched again instead of using `coinbase` from above, which would belong
        // to the ended app after a restart.
        stage.device.get(CoinbaseProvider).setCredentials();
        const page = create(SellCoinbasePage, { amount: 50, currency: 'USD', coin: 'btc' });
        page.ionViewWillEnter();
        await ready(() => page.isQuoted());
        return () => page.sellConfirm();
      });
  },
};
