/*
 * Finds out what a printed key holds of each coin and sweeps one coin at a time into a wallet that
 * the user picks. The first entry to the page starts the scan, which selects a wallet; select()
 * then works out amount and fee in the background, and sweepWallet() uses them or finds them
 * itself. The signals carry this state, while tried remembers the transactions handed out, so a
 * repeated sweep can recognise one that has arrived. A failed scan leaves the page, a failed sweep
 * allows another try.
 */
import { Component, DestroyRef, computed, inject, input, signal, viewChild } from '@angular/core';
import { IonIcon, IonItem, IonLabel, IonList, IonListHeader } from '@ionic/angular';
import { chevronDown, chevronUp } from 'ionicons/icons';
import type { CoinCode, PaperTx, Utxo } from 'wallet-client';
import { PageStack } from '../../components/page-stack/page-stack.directive';
import { UnsettledPayment } from '../../models/unsettled-payment';
import type { Wallet } from '../../models/wallet';
import { SatToUnitPipe } from '../../pipes/satToUnit.pipe';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { ActionSheetProvider } from '../../providers/action-sheet/action-sheet.provider';
import { FeeProvider } from '../../providers/fee/fee.provider';
import { Logger } from '../../providers/logger/logger';
import { OnGoingProcessProvider } from '../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../providers/overlay/overlay.provider';
import { Payments } from '../../providers/payments/payments.provider';
import { PopupProvider } from '../../providers/popup/popup.provider';
import { forbidPictures } from '../../providers/privacy/forbid-pictures';
import { ProfileProvider } from '../../providers/profile/profile.provider';
import { TranslateProvider } from '../../providers/translate/translate.provider';
import { answerOf } from '../../providers/twc/answer-of';
import { TwcErrorProvider } from '../../providers/twc-error/twc-error.provider';
import { TxFormatProvider } from '../../providers/tx-format/tx-format.provider';
import { WalletProvider } from '../../providers/wallet/wallet.provider';
import { FINISH_MODAL } from '../finish/finish-modal';
import { PAGE_FRAME } from '../page-frame';
import { getFeeRate, isHighFee } from '../payment/miner-fee';
import { SendMax } from '../payment/send-max';
import { ApprovalFooter } from '../slide-to-accept/approval-footer.component';
import { WayHome } from '../way-home';

/** What the key holds of one coin, in base units. */
interface Funds {
  coin: CoinCode;
  balance: number;
}

/** What a sweep brings into the wallet, and what the network takes, in base units. */
interface Terms {
  /**
   * What is left after the fee, not the whole balance.
   */
  amount: number;
  fee: number;
}

/** Moves all that a printed private key holds of one coin into a wallet. */
@Component({
  selector: 'page-paper-wallet',
  imports: [
    ApprovalFooter,
    IonIcon,
    IonItem,
    IonLabel,
    IonList,
    IonListHeader,
    PAGE_FRAME,
    SatToUnitPipe,
    TranslatePipe,
  ],
  templateUrl: './paper-wallet.page.html',
})
export class PaperWalletPage {
  /** As it was scanned: plain, or encrypted with a passphrase. */
  readonly privateKey = input.required<string>();

  private readonly fees = inject(FeeProvider);
  private readonly logger = inject(Logger);
  private readonly onGoingProcess = inject(OnGoingProcessProvider);
  private readonly overlays = inject(OverlayProvider);
  private readonly payments = inject(Payments);
  private readonly page = inject(DestroyRef);
  private readonly popup = inject(PopupProvider);
  private readonly sendMax = inject(SendMax);
  private readonly sheets = inject(ActionSheetProvider);
  private readonly stack = inject(PageStack);
  private readonly translate = inject(TranslateProvider);
  private readonly twcError = inject(TwcErrorProvider);
  private readonly txFormat = inject(TxFormatProvider);
  private readonly wayHome = new WayHome();
  private readonly walletProvider = inject(WalletProvider);
  private readonly footer = viewChild.required(ApprovalFooter);

  /**
   * Encrypted keys in the BIP38 format begin with 6P.
   */
  private readonly isPkEncrypted = computed(() => this.privateKey().startsWith('6P'));
  protected readonly icons = { chevronDown, chevronUp };
  protected readonly balances = signal<readonly Funds[]>([]);
  protected readonly selectedWallet = signal<Wallet | undefined>(undefined);
  protected readonly isOpenSelector = signal(false);
  /** Nothing until it is known. */
  protected readonly terms = signal<Terms | undefined>(undefined);

  /** Those that can receive. After the scan, those of the coins that were found. */
  private wallets = inject(ProfileProvider)
    .getWallets({ onlyComplete: true, network: 'livenet' })
    .filter(({ coin, needsBackup }) => !needsBackup && (coin === 'btc' || coin === 'bch'));
  /** The scanned key, decrypted. */
  private plainKey?: string;
  private hasScanned = false;
  /** The transactions that were to be sent by now. One may get through after a failure was told. */
  private tried: { wallet: Wallet; tx: PaperTx }[] = [];
  /**
   * Lets giveUp() know whether this page is still the one to close.
   */
  private isShown = false;

  constructor() {
    forbidPictures();
  }

  /**
   * Swiping back is off only while this page is shown. ionViewWillLeave() has to undo it, or it
   * would stay off afterwards.
   */
  ionViewWillEnter(): void {
    this.stack.swipeBack = false;
  }

  async ionViewDidEnter(): Promise<void> {
    this.isShown = true;
    if (this.hasScanned) return;
    // Set before the scan rather than after it, so coming back to the page while it runs doesn't
    // start a second one.
    this.hasScanned = true;
    if (this.wallets.length) await this.scanFunds();
    else
      await this.giveUp('Error', this.translate.instant('No wallets available to receive funds'));
  }

  ionViewWillLeave(): void {
    this.stack.swipeBack = true;
    this.isShown = false;
  }

  private async scanFunds(): Promise<void> {
    // Asked before the progress sign appears. Null stands for a plain key as well as for a
    // cancelled prompt; getPrivateKey() goes by the key itself, and turns the second case into an
    // empty passphrase.
    const passphrase = this.isPkEncrypted() ? await this.askForPassphrase() : null;
    this.onGoingProcess.set('scanning');
    try {
      this.plainKey = await this.getPrivateKey(passphrase);
      // One scan for each coin, not for each wallet: three btc wallets and one bch wallet make two
      // scans.
      const coins = [...new Set(this.wallets.map(({ coin }) => coin))];
      // If one coin can't be scanned, the whole scan fails, so a coin is never silently left out.
      const scans = await Promise.all(coins.map((coin) => this._scanFunds(coin)));
      this.balances.set(scans.filter(({ balance }) => balance > 0));
    } catch (error) {
      this.onGoingProcess.clear();
      this.logger.error(error);
      await this.giveUp(this.translate.instant('Error scanning funds:'), this.twcError.msg(error));
      return;
    }
    this.onGoingProcess.clear();
    const found = this.balances().map(({ coin }) => coin);
    // From here on, only wallets of a coin with funds are offered. Each coin found came from one
    // of these wallets, so the first exists whenever anything was found.
    this.wallets = this.wallets.filter(({ coin }) => found.includes(coin));
    if (found.length) this.select(this.wallets[0]);
    else await this.giveUp('Error', this.translate.instant('No funds found'));
  }

  /** Gives null when it was cancelled. */
  private askForPassphrase(): Promise<string | null> {
    const text = this.translate.instant('Private key encrypted. Enter password');
    return this.popup.showPrompt(null, text, { type: 'password' });
  }

  /**
   * Needs at least one wallet, which ionViewDidEnter() has checked before the scan. A plain key is
   * returned as it is.
   */
  private async getPrivateKey(passphrase: string | null): Promise<string> {
    if (!this.isPkEncrypted()) return this.privateKey();
    return answerOf((done) =>
      this.wallets[0].decryptBIP38PrivateKey(this.privateKey(), passphrase ?? '', null, done),
    );
  }

  private async _scanFunds(coin: CoinCode): Promise<Funds> {
    // There is always a match, as the coins were taken from these same wallets.
    const wallet = this.wallets.find((wallet) => wallet.coin === coin)!;
    const balance = await answerOf<number>((done) =>
      wallet.getBalanceFromPrivateKey(this.plainKey!, coin, done),
    );
    return { coin, balance };
  }

  private async giveUp(title: string, text: string): Promise<void> {
    await this.popup.showAlert(title, text);
    // A link may have opened another page meanwhile.
    if (this.isShown) await this.stack.pop();
  }

  protected showWallets(): void {
    this.isOpenSelector.set(true);
    const sheet = this.sheets.createWalletSelector({
      wallets: this.wallets,
      selectedWalletId: this.selectedWallet()?.id,
      title: 'Transfer to',
    });
    sheet.onDidDismiss((wallet) => {
      this.isOpenSelector.set(false);
      // Closing the sheet without a choice keeps the wallet and its terms.
      if (wallet) this.select(wallet);
    });
    void sheet.present();
  }

  /**
   * Clears the terms at once, so those of the wallet before, perhaps of another coin, can't be
   * used for the new one while the fee is being worked out.
   */
  private select(wallet: Wallet): void {
    this.selectedWallet.set(wallet);
    this.terms.set(undefined);
    const balances = this.balances();
    this.findTerms(wallet).then(
      (terms) => {
        // An answer may come late. Another choice changes the wallet, and goOnWithRest() puts a
        // new array in place of the balances, so comparing both by identity drops terms that no
        // longer hold.
        const isCurrent = wallet === this.selectedWallet() && balances === this.balances();
        if (isCurrent) this.terms.set(terms);
      },
      // The sweep asks again, and tells.
      (error) => this.logger.warn('Could not find the fee of the sweep:', error),
    );
  }

  /** The fee goes by the size, which only the signed transaction tells. */
  private async findTerms(wallet: Wallet): Promise<Terms> {
    const { coin } = wallet;
    // Built without a fee, only to be measured; this transaction is not sent.
    const tx = await this.build(wallet, await this.walletProvider.getAddress(wallet));
    // Two characters of the serialized text make one byte: 450 characters are 225 bytes.
    const size = tx.serialize().length / 2;
    const level = this.fees.getCurrentFeeLevel();
    const feePerKb = (await this.fees.getFeeRate(coin, 'livenet', level))!;
    // The rate is for 1000 bytes: at 20,000, the 225 bytes cost 4,500. A tx.amount of 100,000 then
    // leaves 95,500.
    const fee = Math.round((feePerKb * size) / 1000);
    return { amount: tx.amount - fee, fee };
  }

  protected async sweepWallet(): Promise<void> {
    this.onGoingProcess.set('sweepingWallet');
    const wallet = this.selectedWallet()!;
    let tx: PaperTx | undefined;
    try {
      // An earlier try may have arrived although it was reported as failed. Then nothing is sent
      // again, and the page goes on as after a success.
      tx = await this.findSweep(wallet.coin);
      if (!tx) {
        // The terms are missing if select() hasn't finished yet or has failed. This time, an error
        // reaches the user through the catch below.
        const terms = this.terms() ?? (await this.findTerms(wallet));
        this.terms.set(terms);
        if (!(await this.confirmFee(terms))) {
          this.onGoingProcess.clear();
          // Declining the fee is no error: the footer is reset without an alert, so the user can
          // approve again or choose another wallet.
          this.footer().isConfirmed(false);
          return;
        }
        const sweep = await this._sweepWallet(wallet, terms);
        const { destinationAddress, txid } = sweep;
        this.logger.debug(
          `Success sweep. Destination address:${destinationAddress} - transaction id: ${txid}`,
        );
        tx = sweep.tx;
      }
    } catch (error) {
      this.onGoingProcess.clear();
      this.logger.error(error);
      const title =
        error instanceof UnsettledPayment
          ? this.translate.instant('Error')
          : this.translate.instant('Error sweeping wallet:');
      await this.popup.showAlert(title, this.twcError.msg(error));
      this.footer().isConfirmed(false);
      return;
    }
    this.onGoingProcess.clear();
    // What didn't fit into this transaction is still on the key, so the page stays open for
    // another round.
    if (tx.amountAboveMaxSize > 0) await this.goOnWithRest(wallet, tx);
    else await this.openFinishModal(wallet);
  }

  /** Tells that there is more: people would throw it away with the paper. */
  private async goOnWithRest(wallet: Wallet, tx: PaperTx): Promise<void> {
    const { coin } = wallet;
    const rest = { coin, balance: tx.amountAboveMaxSize };
    // Only the entry of this coin changes. The new array also makes a search for terms that began
    // with the old balances drop its result.
    this.balances.update((all) => all.map((found) => (found.coin === coin ? rest : found)));
    // Otherwise, the next sweep would count as done.
    this.tried = this.tried.filter((sweep) => sweep.wallet.coin !== coin);
    // Comes after the balances were replaced, since select() remembers the array it finds when it
    // is called.
    this.select(wallet);
    const [text] = this.sendMax.textsOfExcluded(wallet, tx);
    await this.popup.showAlert(this.translate.instant('Warning!'), text);
    this.footer().isConfirmed(false);
  }

  /** Nobody gives away a large part of their money unasked. */
  private async confirmFee({ amount, fee }: Terms): Promise<boolean> {
    // An ordinary fee counts as approved without a question.
    if (!isHighFee(amount, fee)) return true;
    const share = Math.round(getFeeRate(amount, fee));
    return this.popup.showConfirm(
      this.translate.instant('Warning!'),
      this.translate.instant('The miner fee takes {share}% of these funds.', { share }),
      null,
      null,
      this.page,
    );
  }

  private async _sweepWallet(
    wallet: Wallet,
    { amount, fee }: Terms,
  ): Promise<{ destinationAddress: string; txid: string; tx: PaperTx }> {
    // Asked for anew, so it may differ from the address that the terms were measured with.
    const destinationAddress = await this.walletProvider.getAddress(wallet, true);
    const tx = await this.build(wallet, destinationAddress, fee);
    // With the fee given, tx.amount is already what arrives: terms of 95,500 and 4,500 require
    // 95,500 here. If 10,000 more has reached the key, it is 105,500 and nothing is sent.
    if (tx.amount !== amount) {
      // The funds have changed meanwhile, and the fee was meant for those before.
      this.select(wallet);
      throw new Error(this.twcError.msg('TX_OUTDATED'));
    }
    // Noted before sending, not after: if the sending throws, the next try can still find out that
    // this one got through.
    this.tried.push({ wallet, tx });
    // Looks for any earlier try of this coin, not just for the current one.
    const find = async () => (await this.findSweep(wallet.coin))?.id;
    const txid = await this.payments.sweep(wallet, tx.serialize(), find);
    return { destinationAddress, txid, tx };
  }

  /**
   * The one that has arrived. An empty key proves nothing: whoever has made it, or has seen it, can
   * empty it too.
   */
  private async findSweep(coin: CoinCode): Promise<PaperTx | undefined> {
    for (const { wallet, tx } of this.tried) {
      if (wallet.coin !== coin) continue;
      // Asks the wallet that this try was meant for, which needn't be the one selected now.
      const utxos = await answerOf<Utxo[]>((done) => wallet.getUtxos({ coin }, done));
      if (utxos.some(({ txid }) => txid === tx.id)) return tx;
    }
    return undefined;
  }

  /**
   * The fee is left out by findTerms(), which is still looking for it, and given by
   * _sweepWallet(). Needs plainKey, which scanFunds() sets before it selects a wallet.
   */
  private build(wallet: Wallet, toAddress: string, fee?: number): Promise<PaperTx> {
    return answerOf((done) =>
      wallet.buildTxFromPrivateKey(this.plainKey!, toAddress, { coin: wallet.coin, fee }, done),
    );
  }

  private async openFinishModal({ coin }: Wallet): Promise<void> {
    // The wallets are limited to btc and bch, so at most one other coin can be left. If there is
    // none, amount stays undefined, and that picks the ordinary comment below.
    const rest = this.balances().find((found) => found.coin !== coin);
    const amount = rest && this.txFormat.formatAmountStr(rest.coin, rest.balance);
    const params = {
      finishText: this.translate.instant('Sweep Completed'),
      // People would throw away with the paper what it holds of another coin.
      finishComment: amount
        ? this.translate.instant('This private key still holds {amount}.', { amount })
        : this.translate.instant('Check the transaction on your wallet details'),
    };
    // Resolves when the modal is closed, so the way home starts only after the user has seen the
    // text.
    await this.overlays.openModal('FinishModalPage', params, FINISH_MODAL).closed;
    await this.wayHome.go();
  }
}
