import { isPhoneShell } from '../build/build';

declare global {
  interface Window {
    /** The last address that came before the app could follow any. */
    handleOpenURL_LastURL?: string;
  }
}

/** Comes before anything of the app, so that the address that starts it isn't lost. */
export function captureOpenUrl(): void {
  window.handleOpenURL = (url) => (window.handleOpenURL_LastURL = url);
  if (isPhoneShell()) void listen();
}

async function listen(): Promise<void> {
  const { App } = await import('@capacitor/app');
  // The phone keeps what comes earlier.
  await App.addListener('appUrlOpen', ({ url }) => window.handleOpenURL?.(url));
}
