/*
 * Runs one fixed pool of addresses and links through `checkCoinAndNetwork` for wallets of several
 * coins and networks. Comparing the full list of accepted texts catches a wrongly accepted text as
 * well as a wrongly refused one.
 */
import { TestBed } from '@angular/core/testing';
import type { Wallet } from '../../models/wallet';
import { RateProvider } from '../../providers/rate/rate.provider';
import { TwcProvider } from '../../providers/twc/twc.provider';
import { RecipientCheck } from './recipient-check';

const PLAIN = '1BpEi6DfDAUFd7GtittLSdBeYJvcoaVggu';
const WITNESS = 'bc1qw508d6qejxtdg4y5r3zarvary0c5xw7kv8f3t4';
const TEST = 'mipcBbFg9gMiCh81Kj8tqqdgoZub1ZJRfn';
const CASH = 'qpm2qsznhks23z7629mms6s4cwef74vcwvy22gdx6a';
const ETHER = '0x32ed5be73f5c395621287f5cbe1da96caf3c5dec';

it.each([
  ['btc livenet', [PLAIN, `bitcoin:${PLAIN}?amount=1`, `norvane:${PLAIN}`, WITNESS]],
  ['nvx livenet', [PLAIN, `bitcoin:${PLAIN}?amount=1`, `norvane:${PLAIN}`]],
  ['btc testnet', [TEST, `bitcoin:${TEST}`]],
  ['bch livenet', [CASH, `bitcoincash:${CASH}`]],
  ['eth livenet', [ETHER, `ethereum:${ETHER}`, `ethereum:${ETHER}@1`]],
  ['eth testnet', [ETHER, `ethereum:${ETHER}`]],
])('a wallet of %s can pay addresses of its kind, and no others', async (name, payable) => {
  const [coin, network] = name.split(' ');
  TestBed.configureTestingModule({ providers: [{ provide: RateProvider, useValue: {} }] });
  await TestBed.inject(TwcProvider).load();
  const check = TestBed.inject(RecipientCheck);
  const all = [
    ...[PLAIN, `bitcoin:${PLAIN}?amount=1`, `norvane:${PLAIN}`, `bitcoincash:${PLAIN}`],
    ...[WITNESS, TEST, `bitcoin:${TEST}`, CASH, `bitcoincash:${CASH}`, `bitcoin:${CASH}`],
    ...[ETHER, `ethereum:${ETHER}`, `ethereum:${ETHER}@1`, 'Ann', ''],
  ];
  // The cast is enough, as the check reads just these two fields.
  const wallet = { coin, network } as Wallet;
  expect(all.filter((text) => check.checkCoinAndNetwork(wallet, text))).toEqual(payable);
});
