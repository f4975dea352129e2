/*
 * Takes one subscription to a confirmation through its life against a local wallet service: off at
 * first, changed twice at once, heard when the block comes, then changed while the service is
 * down. Config and keys are loaded before the profile makes a wallet, and its address is funded so
 * that the history has a txid to ask about. What isEnabled reads is the stored choice, not the
 * state of the service.
 */
import { TestBed } from '@angular/core/testing';
import type { Notification } from 'wallet-client';
import { LocalServices } from '../../testing/local-services';
import { ConfigProvider } from '../config/config.provider';
import { KeyProvider } from '../key/key.provider';
import { ProfileProvider } from '../profile/profile.provider';
import { answerOf } from '../twc/answer-of';
import { TxConfirmNotificationProvider } from './tx-confirm-notification.provider';

it('lets the service tell of a confirmation, and knows what the user asked for', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const services = await LocalServices.start();
  await TestBed.inject(ConfigProvider).load();
  await TestBed.inject(KeyProvider).load();
  const profiles = TestBed.inject(ProfileProvider);
  profiles.createProfile();
  const wallet = await profiles.createDefaultWallet(true, { coin: 'btc' });
  const { address } = await answerOf<{ address: string }>((done) => wallet.createAddress({}, done));
  await services.fund('btc', address, 50_000);
  const [{ txid }] = await answerOf<{ txid: string }[]>((done) => wallet.getTxHistory({}, done));

  const confirmations = TestBed.inject(TxConfirmNotificationProvider);
  const isEnabled = () => confirmations.checkIfEnabled(txid);
  expect(await isEnabled()).toBe(false);
  // One answer to a subscribe comes 500 ms late. Changes of one txid run in a queue, so the
  // unsubscribe waits and its removal is stored last. Side by side, the late `true` could be
  // stored after it.
  await services.fail({ path: 'txConfirmationSubscribe', delay: 500, times: 1 });
  await Promise.all([
    confirmations.subscribe(wallet, { txid }),
    confirmations.unsubscribe(wallet, txid),
  ]);
  expect(await isEnabled()).toBe(false);
  await confirmations.subscribe(wallet, { txid });
  expect(await isEnabled()).toBe(true);

  const heard: Notification[] = [];
  wallet.on('notification', (notification) => heard.push(notification));
  await services.mine('btc');
  profiles.setFastRefresh(wallet);
  await vi.waitFor(() => expect(heard.map(({ type }) => type)).toContain('TxConfirmation'), 10_000);
  wallet.removeAllListeners();

  // The choice is stored even after the service has refused, and the error is thrown only then. So
  // each call below rejects with 503 and still flips what isEnabled reads.
  await services.fail({ status: 503 });
  await expect(confirmations.unsubscribe(wallet, txid)).rejects.toThrow('503');
  expect(await isEnabled()).toBe(false);
  await expect(confirmations.subscribe(wallet, { txid })).rejects.toThrow('503');
  expect(await isEnabled()).toBe(true);
  await services.leave();
});
