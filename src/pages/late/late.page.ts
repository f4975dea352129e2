/*
 * Shows a "No connection" notice until the class of a page has loaded, then creates that page
 * inside the same host element. Two kinds of tries may run side by side, the patient one begun on
 * init and those of the button. Both end in the same method, where the first to arrive takes the
 * place and later ones are ignored. Lifecycle events are heard on the host from the start, so that
 * a page created late still gets them.
 */
import {
  Component,
  ElementRef,
  OnInit,
  type Type,
  ViewContainerRef,
  inject,
  input,
  signal,
  viewChild,
} from '@angular/core';
import {
  IonButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonIcon,
  IonSpinner,
  IonToolbar,
} from '@ionic/angular';
import { BackButtonComponent } from '../../components/back-button/back-button.component';
import { loadPatiently } from '../../models/load-patiently';
import { TranslatePipe } from '../../pipes/translate.pipe';
import { Overlay } from '../../providers/overlay/overlay';

const ENTER = ['ionViewWillEnter', 'ionViewDidEnter'];
const LEAVE = ['ionViewWillLeave', 'ionViewDidLeave'];

/** Stands in for a page that the network has not brought, and then holds it. */
@Component({
  selector: 'page-late',
  imports: [
    BackButtonComponent,
    IonButton,
    IonButtons,
    IonContent,
    IonHeader,
    IonIcon,
    IonSpinner,
    IonToolbar,
    TranslatePipe,
  ],
  template: `
    @if (isMissing()) {
      <ion-header>
        <ion-toolbar>
          <ion-buttons slot="start"><ion-back-button /></ion-buttons>
          @if (overlay) {
            <ion-buttons slot="end">
              <ion-button [attr.aria-label]="'Close' | translate" (click)="overlay.dismiss()">
                <ion-icon slot="icon-only" icon="close" aria-hidden="true" />
              </ion-button>
            </ion-buttons>
          }
        </ion-toolbar>
      </ion-header>
      <ion-content>
        <div class="state">
          <h2>{{ 'No connection' | translate }}</h2>
          <p>{{ 'This page opens as soon as there is a connection.' | translate }}</p>
          <ion-button [disabled]="isLoading()" (click)="load()">
            @if (isLoading()) {
              <ion-spinner [attr.aria-label]="'Loading...' | translate" />
            } @else {
              {{ 'Try again' | translate }}
            }
          </ion-button>
        </div>
      </ion-content>
    }
    <ng-container #place />
  `,
})
export class LatePage implements OnInit {
  readonly fetchPage = input.required<() => Promise<Type<unknown>>>();
  /** Of the page. */
  readonly params = input<object>();

  protected readonly overlay = inject(Overlay, { optional: true });
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * The anchor stands outside the condition in the template, so this required query finds it while
   * the notice is still shown.
   */
  private readonly place = viewChild.required('place', { read: ViewContainerRef });

  protected readonly isMissing = signal(true);
  protected readonly isLoading = signal(false);
  private isShown = false;

  constructor() {
    // Heard from construction on, so that it is known whether the view is open when the page comes
    // at last.
    this.listen(ENTER, () => (this.isShown = true));
    this.listen(LEAVE, () => (this.isShown = false));
  }

  ngOnInit(): void {
    // A required input cannot be read in the constructor, so the first try begins here.
    void loadPatiently(this.fetchPage()).then((page) => this.show(page));
  }

  protected async load(): Promise<void> {
    this.isLoading.set(true);
    // A failed try is swallowed: the notice stays, and the button can be pressed again once the
    // loading flag is cleared below.
    await this.fetchPage()().then(
      (page) => this.show(page),
      () => undefined,
    );
    this.isLoading.set(false);
  }

  private show(type: Type<unknown>): void {
    // Two tries may end well, and the user may have gone meanwhile.
    if (!this.isMissing() || !this.element.isConnected) return;
    this.isMissing.set(false);
    const page = this.place().createComponent(type);
    // Inputs are set before the first change detection, so the page has them in its own ngOnInit.
    // Each key must be the name of an input of that page.
    for (const [name, value] of Object.entries(this.params() ?? {})) page.setInput(name, value);
    // Ionic's styles lay out the root element of a page by this class.
    (page.location.nativeElement as HTMLElement).classList.add('ion-page');
    // Runs the page's first change detection now, so that its ngOnInit has been called before any
    // of the hooks below.
    page.changeDetectorRef.detectChanges();
    // Ionic tells only the page that it has opened.
    const hooks = page.instance as Partial<Record<string, () => unknown>>;
    this.listen([...ENTER, ...LEAVE], (hook) => hooks[hook]?.());
    // If the view is already open, its enter events have gone by, so they are made up for here,
    // "will" before "did". Otherwise the listeners above pass them on when they come.
    if (this.isShown) for (const hook of ENTER) hooks[hook]?.();
  }

  private listen(hooks: string[], hear: (hook: string) => unknown): void {
    for (const hook of hooks) this.element.addEventListener(hook, () => hear(hook));
  }
}
