import type { Page } from '@playwright/test';
import axe from 'axe-core';

/** What is hard to read, to hit or to name on the screen as it stands. */
export async function findFaults(page: Page): Promise<string[]> {
  const unnamed = (await page.locator('body').ariaSnapshot())
    .split('\n')
    .filter((line) =>
      /- (button|checkbox|combobox|link|searchbox|switch|tab|textbox)(?= \[|:|$)/.test(line),
    )
    .map((line) => `no name: ${line.trim()}`);
  return [...(await page.evaluate(findInPage)), ...unnamed];
}

/** What people can't use by keys or hear read aloud. It doesn't depend on the view. */
export async function findBarriers(page: Page): Promise<string[]> {
  await page.evaluate(axe.source);
  const { violations } = await page.evaluate(() =>
    (window as unknown as { axe: typeof axe }).axe.run({
      runOnly: ['wcag2a', 'wcag21a'],
      resultTypes: ['violations'],
      // Both take the icon of a named button for more than a picture.
      rules: {
        'label-content-name-mismatch': { enabled: false },
        'role-img-alt': { enabled: false },
      },
    }),
  );
  return violations.flatMap(({ id, nodes }) =>
    nodes
      // Browsers let keys scroll the page itself.
      .filter(({ html }) => !html.includes('class="inner-scroll'))
      .map(({ any, target }) => `${id}: ${target.join(' ')}: ${any[0]?.message}`),
  );
}

/** Runs in the page, so it can use nothing from outside. */
function findInPage(): string[] {
  // Lines of a long list far from sight are not drawn, and keep the colours of the other theme.
  const DRAWN = { opacityProperty: true, visibilityProperty: true, contentVisibilityAuto: true };
  const CONTROLS = 'button, input, select, textarea, a[href], [role=button], [role=tab]';
  const canvas = document.createElement('canvas').getContext('2d', { willReadFrequently: true })!;
  const faults = new Set<string>();

  type Color = [red: number, green: number, blue: number, alpha: number];

  function parse(color: string): Color {
    canvas.clearRect(0, 0, 1, 1);
    canvas.fillStyle = color;
    canvas.fillRect(0, 0, 1, 1);
    const [red, green, blue, alpha] = canvas.getImageData(0, 0, 1, 1).data;
    return [red, green, blue, alpha / 255];
  }

  function lay([r, g, b, alpha]: Color, [r2, g2, b2]: Color): Color {
    const mix = (over: number, under: number) => over * alpha + under * (1 - alpha);
    return [mix(r, r2), mix(g, g2), mix(b, b2), 1];
  }

  function luminance(color: Color): number {
    const [r, g, b] = color.map((value) => {
      const part = value / 255;
      return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4;
    });
    return 0.2126 * r + 0.7152 * g + 0.0722 * b;
  }

  /** The element around this one as it is drawn: slots and shadow roots included. */
  function around(element: Element): Element | null {
    const root = element.getRootNode();
    return (
      element.assignedSlot ??
      element.parentElement ??
      (root instanceof ShadowRoot ? root.host : null)
    );
  }

  /** The colour behind an element, or undefined where a picture or gradient is. */
  function ground(element: Element | null): Color | undefined {
    if (!element) return [255, 255, 255, 1];
    // Bars and pages of the framework have theirs beside the content.
    const painted = element.shadowRoot?.querySelector('.toolbar-background, #background-content');
    const { backgroundColor, backgroundImage } = getComputedStyle(painted ?? element);
    if (backgroundImage !== 'none') return undefined;
    const color = parse(backgroundColor);
    if (color[3] === 1) return color;
    const under = ground(around(element));
    return under && lay(color, under);
  }

  function isDisabled(element: Element | null): boolean {
    if (!element) return false;
    return (
      element.matches('[disabled], [aria-disabled=true], [inert], .button-disabled') ||
      isDisabled(around(element))
    );
  }

  function checkText(element: Element, text: string): void {
    const style = getComputedStyle(element);
    const under = ground(element);
    // The colours of links in hints and of money that came in are given.
    const isGiven = element.matches('.label-tip-link, .received');
    if (!under || isDisabled(element) || isGiven) return;
    const [high, low] = [luminance(lay(parse(style.color), under)), luminance(under)].sort(
      (a, b) => b - a,
    );
    const contrast = (high + 0.05) / (low + 0.05);
    const size = parseFloat(style.fontSize);
    const isLarge = size >= 24 || (size >= 18.5 && Number(style.fontWeight) >= 700);
    if (contrast < (isLarge ? 3 : 4.5)) faults.add(`contrast ${contrast.toFixed(1)}: ${text}`);
  }

  /** An amount that lacks a figure reads as another amount. */
  function checkWhole(node: Text): void {
    if (!/(^|\s|\()\p{Sc}?\d[\d.,]*[.,]\d/u.test(node.data)) return;
    // Whoever draws a line aside is after the buttons beneath it.
    if (node.parentElement?.closest('.item-sliding-active-slide')) return;
    const range = document.createRange();
    range.selectNodeContents(node);
    const text = range.getBoundingClientRect();
    for (let box: Element | null = node.parentElement; box; box = around(box)) {
      const { overflowX } = getComputedStyle(box);
      if (overflowX === 'auto' || overflowX === 'scroll') return;
      if (overflowX === 'visible') continue;
      const { left, right } = box.getBoundingClientRect();
      if (text.left < left - 1 || text.right > right + 1) faults.add(`cut: ${node.data.trim()}`);
    }
  }

  function checkSize(element: Element): void {
    // A link within a sentence is as high as its line.
    if (element.matches('p a') || isDisabled(element)) return;
    const root = element.getRootNode();
    const line =
      element.closest('ion-item, label') ?? (root instanceof ShadowRoot ? root.host : element);
    const target = line.closest('ion-item') ?? line;
    const { width, height } = target.getBoundingClientRect();
    if (width < 43.5 || height < 43.5) {
      const name = element.getAttribute('aria-label') ?? target.textContent?.trim();
      faults.add(`target ${Math.round(width)} x ${Math.round(height)}: ${name}`);
    }
  }

  function walk(node: Element | ShadowRoot): void {
    for (const element of node.querySelectorAll('*')) {
      if (element.shadowRoot) walk(element.shadowRoot);
      if (!element.checkVisibility(DRAWN)) continue;
      if (element.matches('style, script, title')) continue;
      if (element.matches(CONTROLS)) checkSize(element);
      for (const child of element.childNodes) {
        if (!(child instanceof Text) || !child.data.trim()) continue;
        // The text of a button lies in a slot, on the ground of that.
        checkText(child.assignedSlot ?? element, child.data.trim());
        checkWhole(child);
      }
    }
  }

  walk(document.body);
  return [...faults];
}
