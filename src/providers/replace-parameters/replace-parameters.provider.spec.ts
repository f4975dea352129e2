/*
 * Runs `replace` over a table of texts to check that a placeholder is filled only when its key has
 * a value and its spacing is none or one blank.
 */
import { TestBed } from '@angular/core/testing';
import { ReplaceParametersProvider } from './replace-parameters.provider';

it.each([
  ['{{a}} and {{ b }}, not {{c}}', { a: 1, b: 'two' }, '1 and two, not {{c}}'],
  ['{{a}}{{a}} {{  a }} {a}', { a: "$& $1 $'" }, "$& $1 $'$& $1 $' {{  a }} {a}"],
  ['{{a}}', undefined, '{{a}}'],
])('fills %s', (text, params, filled) => {
  expect(TestBed.inject(ReplaceParametersProvider).replace(text, params)).toBe(filled);
});
