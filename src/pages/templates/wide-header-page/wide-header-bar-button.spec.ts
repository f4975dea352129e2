/*
 * Checks that the directive adds the classes of the platform's bar to a button and keeps the class
 * that the button had.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { PlatformProvider } from '../../../providers/platform/platform.provider';
import { WideHeaderBarButton } from './wide-header-bar-button';

@Component({
  imports: [WideHeaderBarButton],
  template: `<button wide-header-bar-button class="own">Archive</button>`,
})
class Bar {}

it.each([
  [true, ['bar-button', 'bar-button-ios', 'bar-button-default', 'bar-button-default-ios']],
  [false, ['bar-button', 'bar-button-md', 'bar-button-default', 'bar-button-default-md']],
])('gives a button the look of its bar; iOS: %s', async (isIOS, classes) => {
  // Has to come before the component is made, since the directive reads `isIOS` once, on creation.
  TestBed.configureTestingModule({
    providers: [{ provide: PlatformProvider, useValue: { isIOS } }],
  });
  const fixture = TestBed.createComponent(Bar);
  await fixture.whenStable();
  const button = (fixture.nativeElement as HTMLElement).querySelector('button')!;
  // Sorted, as order doesn't matter; a surplus class would still fail.
  expect([...button.classList].sort()).toEqual([...classes, 'own'].sort());
});
