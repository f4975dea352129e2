/*
 * Lints each kind of file by its own set of rules, chosen by path. A file can fall under several
 * entries, which then add up: a component in src gets the type-aware TypeScript rules, those of
 * Angular and the project's own. That last rule comes from a local script and is wrapped in a
 * plugin made on the spot.
 */
import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig } from 'eslint/config';
import tseslint from 'typescript-eslint';
import { borders } from './scripts/borders.mjs';

/**
 * An entry with nothing but ignores keeps these folders out of the whole run. In the last entry,
 * which has other keys, ignores only exempts tests from that entry.
 */
export default defineConfig([
  { ignores: ['dist', '.angular', 'android', 'ios', 'test-results', 'pictures'] },
  {
    files: ['**/*.mjs'],
    extends: [eslint.configs.recommended],
    rules: { 'no-undef': 'off' }, // The compiler checks these files.
  },
  {
    files: ['**/*.ts'],
    extends: [eslint.configs.recommended, tseslint.configs.recommendedTypeChecked],
    languageOptions: {
      parserOptions: { projectService: true, tsconfigRootDir: import.meta.dirname },
    },
  },
  {
    files: ['src/**/*.ts'],
    extends: [angular.configs.tsRecommended],
    processor: angular.processInlineTemplates,
    rules: {
      // Many names are given and follow rules of their own.
      '@angular-eslint/component-class-suffix': 'off',
      '@angular-eslint/no-output-native': 'off',
      '@angular-eslint/no-output-on-prefix': 'off',
      '@angular-eslint/no-input-rename': 'off',
    },
  },
  {
    files: ['src/**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
  {
    files: ['**/*.ts'],
    ignores: ['**/*.spec.ts', 'src/testing/**'],
    plugins: { fernwick: { rules: { borders } } },
    rules: {
      'fernwick/borders': 'error',
      'no-restricted-imports': [
        'error',
        {
          name: '@ionic/angular',
          importNames: ['IonBackButton', 'IonTabs', 'NavController', 'provideIonicAngular'],
          message: 'It brings the router along, which the app would load at its start for nothing.',
        },
      ],
    },
  },
]);
