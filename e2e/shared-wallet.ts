import type { JSHandle, Page } from '@playwright/test';
import type { TxpRequest } from 'wallet-client';
import type { Wallet } from '../src/models/wallet';
import type { WalletDetailsPage } from '../src/pages/wallet-details/wallet-details.page';
import type {} from './test';
import { appOf, createWallet, openWallet, openWalletTab, skipBackup } from './wallets';

/** Whom the members pay. */
export const PAYEE = '1Q5YjKVj5yQWHBBsyEBamkfph3cA6G9KK8';

/** Has people make a wallet that needs two of them, and opens it on all devices. */
export async function shareWallet(members: Record<string, Page>): Promise<string> {
  const pages = Object.values(members);
  await Promise.all(pages.map(openWalletTab));
  const [[creator, page], ...others] = Object.entries(members);
  const { walletId, invitation } = await createShared(page, creator, pages.length);
  await Promise.all(others.map(([name, page]) => join(page, name, invitation)));
  for (const page of pages) await openShared(page, walletId);
  return walletId;
}

/** Gives the code with which the others join, too. */
export async function createShared(
  page: Page,
  myName: string,
  n: number,
): Promise<{ walletId: string; invitation: string }> {
  const { keyId, walletId } = await createWallet(page, { name: 'Boat', myName, m: 2, n });
  await skipBackup(page, keyId);
  const app = await appOf(page);
  const invitation = await app.evaluate(
    ({ profile }, id) =>
      new Promise<string>((resolve) =>
        profile.getWallet(id)!.getStatus({}, (_error, { wallet }) => resolve(wallet.secret!)),
      ),
    walletId,
  );
  return { walletId, invitation };
}

export async function join(page: Page, myName: string, secret: string): Promise<void> {
  const app = await appOf(page);
  const keyId = await app.evaluate(
    ({ profile }, opts) => profile.joinWallet(true, opts).then(({ keyId }) => keyId),
    { secret, myName },
  );
  await skipBackup(page, keyId);
}

/** Opens the Activity tab of a wallet whose last member may just have joined. */
export async function openShared(page: Page, walletId: string): Promise<void> {
  const app = await appOf(page);
  await app.evaluate(
    ({ profile }, id) =>
      new Promise<void>((resolve) => profile.getWallet(id)!.openWallet(() => resolve())),
    walletId,
  );
  await openWallet(page, walletId, 1);
}

/** The wallet whose Activity tab the page shows. */
export function shownWallet(page: Page): Promise<JSHandle<Wallet>> {
  return page
    .locator('page-wallet-details')
    .evaluateHandle((element) => ng.getComponent<WalletDetailsPage>(element).wallet);
}

/** Proposes a payment in the wallet that the page shows, as the sending pages do. */
export async function propose(
  page: Page,
  message: string,
  {
    amounts = [150_000],
    isSigned = false,
    payProUrl,
  }: { amounts?: number[]; isSigned?: boolean; payProUrl?: string } = {},
): Promise<void> {
  const request: TxpRequest = {
    outputs: amounts.map((amount) => ({ toAddress: PAYEE, amount, message })),
    feeLevel: 'normal',
    message,
    payProUrl,
  };
  const app = await appOf(page);
  await app.evaluate(
    async ({ busy, wallets }, [wallet, request, isSigned]) => {
      const txp = await wallets.createTx(wallet, request);
      if (isSigned) await wallets.publishAndSign(wallet, txp);
      else await wallets.onlyPublish(wallet, txp);
      if (isSigned) busy.clear();
    },
    [await shownWallet(page), request, isSigned] as const,
  );
}
