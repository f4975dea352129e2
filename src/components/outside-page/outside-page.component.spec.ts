/*
 * Checks the two ways to show a page of others: in an iPhone's shell a button hands the address to
 * `openAbove`, elsewhere a sandboxed frame loads it.
 */
import { TestBed } from '@angular/core/testing';
import { ExternalLinkProvider } from '../../providers/external-link/external-link.provider';
import { PlatformProvider } from '../../providers/platform/platform.provider';
import { OutsidePageComponent } from './outside-page.component';

const openAbove = vi.fn();

async function show(platform: object, address = 'https://chat.example/'): Promise<HTMLElement> {
  TestBed.configureTestingModule({
    providers: [
      { provide: ExternalLinkProvider, useValue: { openAbove } },
      { provide: PlatformProvider, useValue: platform },
    ],
  });
  // The platform must be provided by now, as the component reads it just once, while it is
  // created.
  const fixture = TestBed.createComponent(OutsidePageComponent);
  fixture.componentRef.setInput('address', address);
  fixture.componentRef.setInput('label', 'Chat');
  await fixture.whenStable();
  return fixture.nativeElement as HTMLElement;
}

it('lets no page of others into an iPhone: it opens above the app', async () => {
  const element = await show({ isPhoneShell: true, isIOS: true });
  expect(element.querySelector('iframe')).toBeNull();
  element.querySelector('ion-button')!.click();
  expect(openAbove.mock.calls).toEqual([['https://chat.example/']]);
});

// An address that begins with neither `http:` nor `https:` leaves the frame blank.
it.each([
  ['https://chat.example/', 'https://chat.example/'],
  ['javascript:alert(1)', 'about:blank'],
])('frames %s elsewhere as %s', async (address, framed) => {
  const element = await show({ isPhoneShell: true, isIOS: false }, address);
  const frame = element.querySelector('iframe')!;
  expect(frame.src).toBe(framed);
  // The lookahead refuses every `top-navigation` permission, as with one the frame could lead the
  // whole window elsewhere.
  expect(frame.getAttribute('sandbox')).toMatch(/^(?!.*top-navigation)allow-/);
});
