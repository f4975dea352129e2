/**
 * Moves the gauge of a signal screen and colours its trends. Once a second it reads the values that
 * the screen has written into elements of certain ids. There is one routine at a time.
 */
declare global {
  /** The routine that runs. */
  var intervalId: ReturnType<typeof setInterval> | null;
  /** 1 starts the routine of the gauge, anything else stops whichever runs. */
  var startgraph: Switch;
  /** The same for screens without a gauge. */
  var topstart: Switch;
}

export type Switch = (e: number | string, screen?: ParentNode) => false | undefined;

const GREEN = '#8acf20';
const RED = '#e2446a';
const WHITE = '#FFF';
const ORANGE = '#f79924';

/** Where the needle stands, and where on the dial's arc the sector beneath it ends. */
type Place = [angle: number, end: string];

interface Band {
  /** The scores for which the needle points there, and those that get its label. */
  needle: (score: number) => boolean;
  label: (score: number) => boolean;
  rising: { away: Place; base: Place; gradient: string };
  falling: { away: Place; base: Place; gradient: string };
  text: string;
  color: string;
  face: string;
  /** Its label on the dial, and the class that lights it. */
  range: string;
  mark: string;
}

const BANDS: readonly Band[] = [
  {
    needle: (score) => score > -1000 && score <= -60,
    label: (score) => score >= -1000 && score <= -60,
    rising: {
      away: [-63, '91.6666 110.5'],
      base: [-70, '89.2086 117.5'],
      gradient: 'grad-bear',
    },
    falling: {
      away: [-77, '87.4746 124.5'],
      base: [-70, '89.2086 117.5'],
      gradient: 'grad-vbear',
    },
    text: 'VERY BEARISH',
    color: RED,
    face: 'angry',
    range: 'clr-range-3',
    mark: 'vbear',
  },
  {
    needle: (score) => score >= -59 && score <= -12,
    label: (score) => score >= -59 && score <= -12,
    rising: { away: [-28, '126 71.8189'], base: [-35, '119.5 75.8497'], gradient: 'grad-st' },
    falling: {
      away: [-42, '108.846 84.6992'],
      base: [-35, '113.5 80.4355'],
      gradient: 'grad-vbear',
    },
    text: 'BEARISH',
    color: '#e8a2b3',
    face: 'angry',
    range: 'clr-range-5',
    mark: 'bear',
  },
  {
    needle: (score) => score >= -11 && score <= 11,
    label: (score) => score >= -11 && score <= 11,
    rising: { away: [7, '172.5 62.4613'], base: [0, '164 62'], gradient: 'grad-bull' },
    falling: { away: [-7, '155.5 62.4613'], base: [0, '164 62'], gradient: 'grad-bear' },
    text: 'STABLE',
    color: WHITE,
    face: 'cute',
    range: 'clr-range-1',
    mark: 'stab',
  },
  {
    needle: (score) => score >= 12 && score <= 59,
    label: (score) => score > 11 && score <= 59,
    rising: { away: [42, '214.5 80.4355'], base: [35, '208.5 75.8497'], gradient: 'grad-vbull' },
    falling: { away: [28, '202 71.8189'], base: [35, '208.5 75.8497'], gradient: 'grad-st' },
    text: 'BULLISH',
    color: GREEN,
    face: 'surprised',
    range: 'clr-range-6',
    mark: 'bull',
  },
  {
    needle: (score) => score >= 60 && score <= 1000,
    label: (score) => score >= 60 && score <= 100,
    rising: { away: [77, '240.525 124.5'], base: [70, '238.791 117.5'], gradient: 'grad-vbull' },
    falling: { away: [63, '233.336 104'], base: [70, '236.333 110.5'], gradient: 'grad-bull' },
    text: 'VERY BULLISH',
    color: '#16ac0c',
    face: 'surprised',
    range: 'clr-range-4',
    mark: 'vbull',
  },
];

/** Ends a tick: the screen lacks some elements at times. The next one tries again. */
class MissingElement extends Error {}

/** One look at the screen. */
class GaugeScreen {
  constructor(private readonly root: ParentNode) {}

  find(selector: string): (HTMLElement | SVGElement) | null {
    return this.root.querySelector<HTMLElement | SVGElement>(selector);
  }

  get(selector: string): HTMLElement | SVGElement {
    const element = this.find(selector);
    if (!element) throw new MissingElement(selector);
    return element;
  }

  text(selector: string): string {
    return this.get(selector).textContent;
  }

  /** The number that a text begins with. */
  number(selector: string): number {
    return parseFloat(this.text(selector));
  }

  color(color: string, ...selectors: string[]): void {
    for (const selector of selectors) this.get(selector).style.color = color;
  }

  /** Green and up, or red and down. */
  turnArrow(selector: string, isUp: boolean): void {
    const { style } = this.get(selector);
    style.color = isUp ? GREEN : RED;
    style.opacity = '1';
    style.transform = `rotate(${isUp ? 0 : 180}deg)`;
  }
}

function tickGauge(screen: GaugeScreen): void {
  if (!screen.find('#speedometr')) return;
  const score = screen.number('#speedometr');
  const previous = screen.number('#speedometrprev');
  colorPriceZone(screen, '#pricezoneproctext', '#febcurproc');
  showScore(screen, '#futurecolor', '#future', score, screen.number('#futureval'));
  colorSwing(screen);
  colorPrice(screen);
  colorAttempts(screen);
  // The whole text counts here: none is 0.
  const exactScore = Number(screen.text('#speedometr'));
  turnNeedle(screen, exactScore, score > previous);
  showScore(screen, '#BULLISH1', '#curscc', previous, score);
  lightLabel(screen, exactScore);
}

function tickTop(screen: GaugeScreen): void {
  if (!screen.find('#prevprice')) return;
  colorPrice(screen);
  colorSwing(screen);
  colorPriceZone(screen, '#febcurproc');
}

function colorPriceZone(screen: GaugeScreen, ...selectors: string[]): void {
  const color = trend(screen.number('#pricezoneproc'), screen.number('#prevpricezoneproc'));
  screen.color(color, ...selectors);
}

function colorSwing(screen: GaugeScreen): void {
  const color = trend(screen.number('#swing'), screen.number('#prevswing'));
  screen.color(color, '#swing', '#swing2');
}

function trend(now: number, before: number): string {
  if (now === before) return WHITE;
  return now > before ? GREEN : RED;
}

function colorPrice(screen: GaugeScreen): void {
  const isUp = !(screen.number('#curprice') <= screen.number('#prevprice'));
  screen.turnArrow('#arrowprice', isUp);
  screen.turnArrow('#febcurar', isUp);
  screen.color(isUp ? GREEN : RED, '#febcur');
}

/** A score beside the one before it in time. */
function showScore(
  screen: GaugeScreen,
  value: string,
  arrow: string,
  before: number,
  score: number,
): void {
  if (score !== before && !isNaN(score - before)) {
    screen.color(score > before ? GREEN : RED, value);
    screen.turnArrow(arrow, score > before);
  } else if (score === before || score >= 0) {
    if (score === before) screen.color(ORANGE, value);
    screen.get(arrow).style.opacity = '0';
  }
}

/** Marks the later of the last breakout and the last breakdown. */
function colorAttempts(screen: GaugeScreen): void {
  const breakout = ageIn(screen.text('#bout'));
  const breakdown = ageIn(screen.text('#bdwn'));
  if (breakout === breakdown && breakout !== 0) return;
  const isBreakout = breakout <= breakdown;
  screen.color(isBreakout ? GREEN : 'white', '.breakout');
  screen.color(isBreakout ? 'white' : RED, '.breakdown');
}

const UNITS: Readonly<Record<string, number>> = { s: 1, m: 60, h: 3600, d: 86_400 };

/** In seconds: "12m ago". Endless when it isn't known. */
function ageIn(text: string): number {
  if (text.includes('now')) return 0;
  const [, count, unit] = /(\d+)([smhd])/.exec(text) ?? [];
  return unit ? Number(count) * UNITS[unit] : Infinity;
}

/** The needle trembles towards where the score goes, and the sector follows it. */
function turnNeedle(screen: GaugeScreen, score: number, isRising: boolean): void {
  const band = BANDS.find(({ needle }) => needle(score));
  if (!band) return;
  const { away, base, gradient } = isRising ? band.rising : band.falling;
  for (const [index, [angle, end]] of [away, base, away].entries()) {
    const step = () => {
      screen.get('.meter-clock').style.transform = `rotate(${angle}deg)`;
      const outline = `M86 139.5A78 77.5 0 0 1 ${end}L164 139.5Z`;
      screen.get('.meter-clock2').setAttribute('d', outline);
      screen.get('.meter-clock2-1').setAttribute('fill', `url(#${gradient})`);
    };
    setTimeout(() => attempt(step), 500 * (index + 1));
  }
}

function lightLabel(screen: GaugeScreen, score: number): void {
  const lit = BANDS.find(({ label }) => label(score));
  const { text, color } = lit ?? BANDS[4];
  screen.get('#iconorrin').setAttribute('fill', `url(#${lit?.face ?? 'pattern0'})`);
  screen.get('#BULLISH').textContent = text;
  screen.color(color, '#BULLISH');
  if (!lit) return;
  for (const { range, mark } of BANDS) {
    screen.get(`.${range}`).classList.toggle(mark, mark === lit.mark);
  }
}

function attempt(step: () => void): void {
  try {
    step();
  } catch (error) {
    if (!(error instanceof MissingElement)) throw error;
  }
}

function switchFor(tick: (screen: GaugeScreen) => void): Switch {
  return (e, root = document) => {
    clearInterval(globalThis.intervalId ?? undefined);
    globalThis.intervalId = null;
    if (Number(e) !== 1) return false;
    const screen = new GaugeScreen(root);
    globalThis.intervalId = setInterval(() => attempt(() => tick(screen)), 1000);
    return undefined;
  };
}

globalThis.intervalId = null;
globalThis.startgraph = switchFor(tickGauge);
globalThis.topstart = switchFor(tickTop);
