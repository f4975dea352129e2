import {
  IonBackButton,
  IonButtons,
  IonContent,
  IonHeader,
  IonTitle,
  IonToolbar,
} from '@ionic/angular';

/** What frames nearly every page: a bar with the way back and the title, and the content below. */
export const PAGE_FRAME = [IonBackButton, IonButtons, IonContent, IonHeader, IonTitle, IonToolbar];
