/*
 * Tests the gauge routines through the globals that the import sets. A detached element carries
 * the ids and classes they look up, `show` writes the values, and fake timers run the ticks;
 * results are read from styles, classes and attributes.
 */
import './rang';

/** What a screen writes for the routines to read. */
const VALUES = {
  speedometr: '20',
  speedometrprev: '10',
  futureval: '15',
  curprice: '10.01',
  prevprice: '9.99',
  swing: ' 1.20 ',
  prevswing: '1.20',
  pricezoneproc: '45.25',
  prevpricezoneproc: '46.00',
  bout: '5m ago',
  bdwn: '2h ago',
};
const COLORED = 'pricezoneproctext febcurproc febcur febcurar arrowprice swing2'.split(' ');
const SCORES = 'BULLISH1 curscc futurecolor future BULLISH iconorrin'.split(' ');
const RANGES = ['clr-range-3', 'clr-range-5', 'clr-range-1', 'clr-range-6', 'clr-range-4'];

/**
 * The style gives hex colours back in this form: `#8acf20` is 138, 207, 32. A named colour stays a
 * name, hence 'white' beside WHITE below.
 */
const GREEN = 'rgb(138, 207, 32)';
const RED = 'rgb(226, 68, 106)';
const WHITE = 'rgb(255, 255, 255)';
const ORANGE = 'rgb(247, 153, 36)';

let screen: HTMLElement;

beforeEach(() => {
  vi.useFakeTimers();
  screen = document.createElement('div');
  for (const id of [...Object.keys(VALUES), ...COLORED, ...SCORES]) {
    screen.append(Object.assign(document.createElement('i'), { id }));
  }
  for (const className of [...RANGES, 'meter-clock', 'meter-clock2 meter-clock2-1']) {
    screen.append(Object.assign(document.createElement('i'), { className }));
  }
  // The routine reads the age by id but colours by class, so both must be on the element.
  find('#bout').className = 'breakout';
  find('#bdwn').className = 'breakdown';
});
afterEach(() => {
  // Before the real timers return, so that the interval is cleared by the same fake clock that
  // made it.
  startgraph(2);
  vi.useRealTimers();
});

function find(selector: string): HTMLElement {
  return screen.querySelector<HTMLElement>(selector)!;
}

function show(values: Partial<typeof VALUES>): void {
  // Values not passed go back to the defaults, whatever an earlier call wrote.
  for (const [id, text] of Object.entries({ ...VALUES, ...values })) {
    find(`#${id}`).textContent = text;
  }
}

function colorsOf(...ids: string[]): string[] {
  return ids.map((id) => find(`#${id}`).style.color);
}

it.each([
  ['-1001', '', 'VERY BULLISH', 'pattern0', ''],
  ['-1000', '', 'VERY BEARISH', 'angry', 'vbear'],
  ['-60', '-77 -70', 'VERY BEARISH', 'angry', 'vbear'],
  ['-59.5', '', 'VERY BULLISH', 'pattern0', ''],
  ['-59', '-42 -35', 'BEARISH', 'angry', 'bear'],
  ['-12', '-42 -35', 'BEARISH', 'angry', 'bear'],
  ['-11', '-7 0', 'STABLE', 'cute', 'stab'],
  ['', '-7 0', 'STABLE', 'cute', 'stab'],
  ['11', '7 0', 'STABLE', 'cute', 'stab'],
  ['11.5', '', 'BULLISH', 'surprised', 'bull'],
  ['12', '42 35', 'BULLISH', 'surprised', 'bull'],
  ['59', '42 35', 'BULLISH', 'surprised', 'bull'],
  ['60', '77 70', 'VERY BULLISH', 'surprised', 'vbull'],
  ['150', '77 70', 'VERY BULLISH', 'pattern0', ''],
])('a score of %s turns the needle to %s and reads %s', (score, angles, text, face, mark) => {
  // With 0 before, a score above it rises and one below it falls: 12 gives 42 then 35, and -12
  // gives -42 then -35. An empty score counts as 0 for the band and as falling.
  show({ speedometr: score, speedometrprev: '0' });
  startgraph(1, screen);
  // The tick at 1000 ms plans needle steps for 1500, 2000 and 2500 ms; the first two are looked
  // at.
  vi.advanceTimersByTime(1500);
  const { style } = find('.meter-clock');
  const seen = [style.transform];
  vi.advanceTimersByTime(500);
  seen.push(style.transform);
  const expected = angles ? angles.split(' ').map((angle) => `rotate(${angle}deg)`) : ['', ''];
  expect(seen).toEqual(expected);
  expect(find('#BULLISH').textContent).toBe(text);
  expect(find('#iconorrin').getAttribute('fill')).toBe(`url(#${face})`);
  const marks = RANGES.map((range) => find(`.${range}`).className.split(' ')[1]);
  expect(marks.filter(Boolean)).toEqual(mark ? [mark] : []);
});

it('colours what rises green, what falls red, and what stays white or orange', () => {
  show({});
  startgraph('1', screen);
  vi.advanceTimersByTime(1000);
  expect(colorsOf('febcur', 'BULLISH1', 'futurecolor')).toEqual([GREEN, GREEN, RED]);
  expect(colorsOf('swing2', 'febcurproc', 'bout', 'bdwn')).toEqual([WHITE, RED, GREEN, 'white']);
  expect(find('#future').style.transform).toBe('rotate(180deg)');

  // An equal price counts as a fall, while an equal score turns orange and hides its arrow.
  show({ prevprice: '10.01', speedometrprev: '20', prevswing: '1.1', futureval: '21' });
  vi.advanceTimersByTime(1000);
  expect(colorsOf('febcur', 'BULLISH1', 'futurecolor', 'swing2')).toEqual([
    RED,
    ORANGE,
    GREEN,
    GREEN,
  ]);
  expect(find('#curscc').style.opacity).toBe('0');
});

// 1h and 60m are both 3600 seconds, so neither is marked. Two of "now" are 0, and the breakout
// wins. An age without a number is endless and loses to 3d.
it.each([
  ['1h ago', '60m ago', '', ''],
  ['now ago', '3d ago', GREEN, 'white'],
  ['4s ago', 'now ago', 'white', RED],
  ['now ago', 'now ago', GREEN, 'white'],
  [' ago', '3d ago', 'white', RED],
])('marks the later of %s and %s', (bout, bdwn, ...colors) => {
  show({ bout, bdwn });
  startgraph(1, screen);
  vi.advanceTimersByTime(1000);
  expect(colorsOf('bout', 'bdwn')).toEqual(colors);
});

it('runs one routine at a time, and ends a tick where the screen lacks something', () => {
  show({});
  startgraph(1, screen);
  topstart(1, screen);
  find('#swing').remove();
  vi.advanceTimersByTime(1000);
  // The price is coloured before the missing swing ends the tick. The gauge would have coloured
  // `febcurproc` first, so its empty colour shows that only the second routine ran.
  expect(colorsOf('febcur', 'febcurproc', 'BULLISH1')).toEqual([GREEN, '', '']);
  expect(topstart(2)).toBe(false);
  expect(intervalId).toBeNull();
  expect(vi.getTimerCount()).toBe(0);
});
