import { IonButtons, IonContent, IonHeader, IonTitle, IonToolbar } from '@ionic/angular';
import { BackButtonComponent } from '../components/back-button/back-button.component';

/** What frames nearly every page: a bar with the way back and the title, and the content below. */
export const PAGE_FRAME = [
  BackButtonComponent,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
];
