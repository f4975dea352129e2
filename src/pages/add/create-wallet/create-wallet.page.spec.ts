/*
 * Fills in the form of CreateWalletPage and looks at the options that reach createWallet, which is
 * a mock. The mock rejects, so a submission ends there and no wallet is shown. The limits for
 * signatures are tested on the component alone, and the ban on pictures on the join page as well.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import type { CreateWalletOpts } from '../../../models/create-wallet-opts';
import { PrivacyScreen } from '../../../platform/privacy-screen/privacy-screen';
import { ProfileProvider } from '../../../providers/profile/profile.provider';
import { TwcProvider } from '../../../providers/twc/twc.provider';
import { JoinWalletPage } from '../join-wallet/join-wallet.page';
import { CreateWalletPage } from './create-wallet.page';

describe('the form for a new wallet', () => {
  const createWallet = vi.fn<ProfileProvider['createWallet']>();

  beforeEach(async () => {
    vi.spyOn(console, 'error').mockReturnValue();
    TestBed.configureTestingModule({ providers: [{ provide: PageStack, useValue: {} }] });
    await TestBed.inject(TwcProvider).load();
    // Had it resolved, the page would go on to stack.drop, which the empty PageStack doesn't have.
    const cancelled = new Error('PASSWORD_CANCELLED');
    createWallet.mockReset().mockRejectedValue(cancelled);
    TestBed.inject(ProfileProvider).createWallet = createWallet;
  });

  // The inputs are set before the first detectChanges, as ngOnInit reads isShared and runs only
  // then.
  function open(params: Pick<CreateWalletOpts, 'coin' | 'keyId'> & { isShared?: boolean }) {
    const fixture = TestBed.createComponent(CreateWalletPage);
    for (const [name, value] of Object.entries(params)) fixture.componentRef.setInput(name, value);
    fixture.detectChanges();
    return fixture;
  }

  // Of 6 velkers the majority is 4, which is also the limit; of 5 it is 3, but up to 4 may be
  // chosen.
  it.each([
    [2, 2, 2],
    [3, 2, 3],
    [4, 3, 4],
    [5, 3, 4],
    [6, 4, 4],
  ])('lets %i velkers sign by %i, or by up to %i', (n, m, most) => {
    const page = open({ coin: 'btc', isShared: true }).componentInstance;
    page['setTotalVelkers'](n);
    expect(page['createForm'].requiredVelkers().value()).toBe(m);
    expect(page['signatures']().at(-1)).toBe(most);
  });

  const simple = { m: 1, n: 1, myName: undefined, networkName: 'livenet', singleAddress: false };
  const phrase = { selectedSeed: 'set', recoveryPhrase: 'abandon about' } as const;
  // The last row leaves testnetEnabled off: testnet and account 2 come from the path, whose
  // options win over the form's fields.
  it.each([
    [{ coin: 'btc' }, {}, simple],
    [{ coin: 'eth', keyId: 'key' }, {}, { ...simple, keyId: 'key', singleAddress: true }],
    [{ coin: 'bch', isShared: true }, { myName: 'Ann' }, { m: 2, n: 3, myName: 'Ann' }],
    [{ coin: 'nvx' }, { testnetEnabled: true }, { networkName: 'testnet' }],
    [
      { coin: 'btc' },
      { ...phrase, derivationPath: "m/44'/1'/2'" },
      { mnemonic: 'abandon about', networkName: 'testnet', account: 2 },
    ],
  ] as const)('asks for what was filled in: %j, %j', async (params, filled, expected) => {
    const fixture = open(params);
    // The signal is private, hence the way through unknown to a type with just its update.
    const { values } = fixture.componentInstance as unknown as Record<'values', Values>;
    const form = (fixture.nativeElement as HTMLElement).querySelector('form')!;
    form.dispatchEvent(new Event('submit'));
    // Without a name the form is invalid, so its action doesn't run.
    expect(createWallet).not.toHaveBeenCalled();
    values.update((current) => ({ ...current, walletName: 'Savings', ...filled }));
    form.dispatchEvent(new Event('submit'));
    // The action awaits the key source first, so the call comes later than the submit event.
    await vi.waitFor(() => expect(createWallet).toHaveBeenCalled());
    const [addingNewWallet, opts] = createWallet.mock.calls[0];
    expect(addingNewWallet).toBe('keyId' in params);
    expect(opts).toMatchObject({ name: 'Savings', ...expected });
  });
});

it.each([CreateWalletPage, JoinWalletPage])('forbids pictures of a typed phrase', (page) => {
  TestBed.configureTestingModule({ providers: [{ provide: PageStack, useValue: {} }] });
  const cover = vi.spyOn(TestBed.inject(PrivacyScreen), 'cover');
  const element = TestBed.createComponent<unknown>(page).nativeElement as HTMLElement;
  // Ionic sends this event when a page is about to show; here the test does.
  element.dispatchEvent(new Event('ionViewWillEnter'));
  expect(cover).toHaveBeenCalledWith(element);
});

interface Values {
  update(change: (values: object) => object): void;
}
