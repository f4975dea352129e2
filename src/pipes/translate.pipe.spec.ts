/*
 * Renders a one-line component through the translate pipe and checks that its text follows
 * TranslateProvider, whose catalogue comes from a stub loader.
 */
import { Component } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { CATALOGUE_LOADER, TranslateProvider } from '../providers/translate/translate.provider';
import { TranslatePipe } from './translate.pipe';

@Component({ imports: [TranslatePipe], template: `{{ 'Wallet' | translate }}` })
class SampleComponent {}

it('redraws its text when the language changes', async () => {
  const getTranslation = () => Promise.resolve({ Wallet: 'Brieftasche' });
  TestBed.configureTestingModule({
    providers: [{ provide: CATALOGUE_LOADER, useValue: { getTranslation } }],
  });
  const fixture = TestBed.createComponent(SampleComponent);
  const element = fixture.nativeElement as HTMLElement;
  await fixture.whenStable();
  // Before a language is chosen, the source text itself is shown.
  expect(element.textContent).toBe('Wallet');

  await TestBed.inject(TranslateProvider).use('de');
  // Nothing here calls detectChanges: the change of language has to bring about the redraw.
  await fixture.whenStable();
  expect(element.textContent).toBe('Brieftasche');
});
