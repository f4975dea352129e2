/*
 * Waits for the promise that `main` exports, then puts one object on `window` through which
 * browser tests reach the providers by short names. One table holds these names and drives both
 * the type that tests see and the getters made at run time, so the two can't drift apart. The
 * getters ask the app's own injector, so a test works on the instances that the app uses. Until
 * the promise resolves, `window.providers` is undefined, and a test has to wait for it.
 */
import type { Type } from '@angular/core';
import { app } from './main';
import { ActionSheetProvider } from './providers/action-sheet/action-sheet.provider';
import { AddressBookProvider } from './providers/address-book/address-book.provider';
import { AppProvider } from './providers/app/app.provider';
import { ConfigProvider } from './providers/config/config.provider';
import { EventsProvider } from './providers/events/events.provider';
import { KeyProvider } from './providers/key/key.provider';
import { LanguageProvider } from './providers/language/language.provider';
import { NavigationProvider } from './providers/navigation/navigation.provider';
import { OnGoingProcessProvider } from './providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from './providers/overlay/overlay.provider';
import { PersistenceProvider } from './providers/persistence/persistence.provider';
import { PlatformProvider } from './providers/platform/platform.provider';
import { ProfileProvider } from './providers/profile/profile.provider';
import { RateProvider } from './providers/rate/rate.provider';
import { TwcProvider } from './providers/twc/twc.provider';
import { WalletModalProvider } from './providers/wallet-tabs/wallet-modal.provider';
import { WalletTabsProvider } from './providers/wallet-tabs/wallet-tabs.provider';
import { WalletProvider } from './providers/wallet/wallet.provider';

/** What development builds hand out to the browser tests. Other builds begin with `main.ts`. */
const PROVIDERS = {
  app: AppProvider,
  busy: OnGoingProcessProvider,
  config: ConfigProvider,
  contacts: AddressBookProvider,
  events: EventsProvider,
  keys: KeyProvider,
  language: LanguageProvider,
  navigation: NavigationProvider,
  overlays: OverlayProvider,
  persistence: PersistenceProvider,
  platform: PlatformProvider,
  profile: ProfileProvider,
  rates: RateProvider,
  sheets: ActionSheetProvider,
  twc: TwcProvider,
  walletModal: WalletModalProvider,
  walletTabs: WalletTabsProvider,
  wallets: WalletProvider,
};

/**
 * Follows from the table: a new entry there appears here as an instance of its class. `readonly`
 * fits the properties below, which have no setter.
 */
export type Providers = {
  readonly [Name in keyof typeof PROVIDERS]: InstanceType<(typeof PROVIDERS)[Name]>;
};

void app.then(({ injector }) => {
  const providers = {};
  // The cast gives up the separate classes, as one loop handles them all.
  for (const [name, type] of Object.entries<Type<unknown>>(PROVIDERS)) {
    // Made when somebody asks, as in other builds.
    Object.defineProperty(providers, name, { get: () => injector.get(type) });
  }
  // Passes the object itself on. Copying its properties with a spread would lose them, as
  // `defineProperty` makes them non-enumerable.
  Object.assign(window, { providers });
});
