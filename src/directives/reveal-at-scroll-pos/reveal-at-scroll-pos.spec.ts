/*
 * Drives the directive with a plain element as the scroller. The styles can be read right after
 * each event, as the handler runs within the dispatch.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { RevealAtScrollPosition } from './reveal-at-scroll-pos';

const scroller = document.createElement('div');

@Component({
  imports: [RevealAtScrollPosition],
  template: `<h1 [reveal-at-scroll-pos]="100" [scrollArea]="area">Cards</h1>`,
})
class SampleComponent {
  protected readonly area = { getScrollElement: () => Promise.resolve(scroller) };
}

it('fades a title in over the last 28 pixels before a position', async () => {
  const fixture = TestBed.createComponent(SampleComponent);
  await fixture.whenStable();
  const title = (fixture.nativeElement as Element).querySelector('h1')!;
  const scrollTo = (scrollTop: number) => {
    scroller.scrollTop = scrollTop;
    scroller.dispatchEvent(new Event('scroll'));
    return [Number(title.style.opacity), title.style.transform];
  };
  // 72 is the full 28 pixels before 100, 86 is half of them.
  expect(scrollTo(72)).toEqual([0, 'translateX(-10px)']);
  expect(scrollTo(86)).toEqual([0.5, 'translateX(-5px)']);
  // A jump past the position still brings one update. The shift stops at 0, the opacity isn't
  // capped.
  expect(scrollTo(500)[1]).toBe('translateX(0px)');
  expect(Number(title.style.opacity)).toBeGreaterThan(1);
  expect(scrollTo(86)[0]).toBe(0.5);
});
