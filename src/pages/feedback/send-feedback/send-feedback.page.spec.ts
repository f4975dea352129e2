/*
 * Renders SendFeedbackPage with every provider that would reach outside replaced, and checks which
 * entries a score offers, where they lead and what is sent. The mocks are shared by all tests, and
 * `open` resets them each time it builds a page. Entries are found by their position in the
 * rendered list, so their order matters.
 */
import { TestBed } from '@angular/core/testing';
import { PageStack } from '../../../components/page-stack/page-stack.directive';
import { ActionSheetProvider } from '../../../providers/action-sheet/action-sheet.provider';
import { AppProvider } from '../../../providers/app/app.provider';
import { ConfigProvider } from '../../../providers/config/config.provider';
import { ExternalLinkProvider } from '../../../providers/external-link/external-link.provider';
import { FeedbackProvider } from '../../../providers/feedback/feedback.provider';
import { OnGoingProcessProvider } from '../../../providers/on-going-process/on-going-process.provider';
import { OverlayProvider } from '../../../providers/overlay/overlay.provider';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { PopupProvider } from '../../../providers/popup/popup.provider';
import { SendFeedbackPage } from './send-feedback.page';

const openLink = vi.fn<(url: string) => Promise<void>>();
const openModal = vi.fn(() => ({ opened: Promise.resolve() }));
const popToRoot = vi.fn();
const send = vi.fn<(feedback: object) => Promise<void>>();
const showAlert = vi.fn();

/**
 * `answer` is what the user replies to an info sheet; `URL` is the address that FeedbackProvider
 * claims to have. The score is left undefined if none is given.
 */
async function open(score?: number, { isPhoneShell = false, URL = 'there', answer = false } = {}) {
  // One test opens the page several times, and its counts of calls must start from zero each time.
  // The return values are then set anew.
  for (const mock of [openLink, openModal, popToRoot, send, showAlert]) mock.mockReset();
  openModal.mockReturnValue({ opened: Promise.resolve() });
  send.mockResolvedValue();
  const sheet = {
    // Answers as soon as the callback is registered, so a click has reached `openLink` by the time
    // `click()` returns.
    onDidDismiss: (callback: (answer?: boolean) => void) => callback(answer),
    present: () => Promise.resolve(),
  };
  const platform = { isPhoneShell, getDeviceInfo: () => '' };
  TestBed.resetTestingModule().configureTestingModule({
    providers: [
      { provide: ActionSheetProvider, useValue: { createInfoSheet: () => sheet } },
      { provide: AppProvider, useValue: { info: { version: '7.1.63' } } },
      { provide: ConfigProvider, useValue: { get: () => ({}), getDefaults: () => ({}) } },
      { provide: ExternalLinkProvider, useValue: { open: openLink } },
      { provide: FeedbackProvider, useValue: { URL, send } },
      { provide: OnGoingProcessProvider, useValue: { set: vi.fn(), clear: vi.fn() } },
      { provide: OverlayProvider, useValue: { openModal } },
      { provide: PageStack, useValue: { popToRoot } },
      { provide: PlatformProvider, useValue: platform },
      { provide: PopupProvider, useValue: { showAlert } },
    ],
  });
  const fixture = TestBed.createComponent(SendFeedbackPage);
  fixture.componentRef.setInput('score', score);
  await fixture.whenStable();
  const element = fixture.nativeElement as HTMLElement;
  return { page: fixture.componentInstance, entries: [...element.querySelectorAll('ion-item')] };
}

const [REVIEW, FEATURE, ISSUE, HELP] = [
  'Write a Review',
  'Request a Feature',
  'Report an Issue',
  'Get Help',
];

// A review takes a phone as well as a score of 3 or none: 3 on a phone offers it, 3 elsewhere and
// 2 on a phone don't. The 4 has no reaction of its own.
it.each([
  [undefined, true, [REVIEW, FEATURE, ISSUE]],
  [undefined, false, [FEATURE, ISSUE]],
  [1, true, [ISSUE, HELP]],
  [2, true, [FEATURE, ISSUE]],
  [3, true, [REVIEW, FEATURE]],
  [3, false, [FEATURE]],
  [4, true, [FEATURE, ISSUE]],
])('offers after a score of %s (on a phone: %s) %j', async (score, isPhoneShell, offered) => {
  const { entries } = await open(score, { isPhoneShell });
  expect(entries.map(({ textContent }) => textContent.trim())).toEqual(offered);
});

it.each([
  [false, /issue|wizard/],
  [true, /requestHelp/],
])('leads on from a report (needs help: %s)', async (answer, address) => {
  const { entries } = await open(2, { answer });
  // After a score of 2 the entries are the feature request and the report, so index 1 is the
  // report.
  entries[1].click();
  expect(openLink).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(address));
});

it('sends what was written, and says thanks only if that has worked', async () => {
  const { page } = await open(2);
  await page.sendFeedback('Fine', false);
  // The configuration is empty and the platform is neither phone nor desktop shell, hence the
  // blank for the email and the two unknowns.
  expect(send).toHaveBeenCalledExactlyOnceWith({
    email: ' ',
    feedback: 'Fine',
    score: 2,
    appVersion: '7.1.63',
    platform: 'Unknown platform',
    deviceVersion: 'Unknown version',
  });
  expect(openModal).toHaveBeenCalledOnce();
  expect(popToRoot).toHaveBeenCalledOnce();

  for (const URL of ['there', '']) {
    const { page } = await open(2, { URL });
    // Has to follow `open`, which makes `send` succeed.
    send.mockRejectedValue(new Error('offline'));
    await page.sendFeedback('Fine', false);
    expect(showAlert).toHaveBeenCalledOnce();
    expect(openModal).not.toHaveBeenCalled();
    // This way out doesn't wait for the answer, so the rejection neither keeps the user on the
    // page nor shows a second alert.
    await page.sendFeedback('', true);
    expect(popToRoot).toHaveBeenCalledOnce();
  }
});
