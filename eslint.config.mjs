import eslint from '@eslint/js';
import angular from 'angular-eslint';
import { defineConfig } from 'eslint/config';
import tseslint from 'typescript-eslint';

/**
 * Keeps a folder from importing others. Types may cross a border, as they leave no trace in the
 * running code.
 */
function border(files, patterns, message) {
  return {
    files,
    rules: {
      '@typescript-eslint/no-restricted-imports': [
        'error',
        { patterns: [{ regex: patterns, allowTypeImports: true, message }] },
      ],
    },
  };
}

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
      '@angular-eslint/no-input-rename': 'off',
    },
  },
  {
    files: ['src/**/*.html'],
    extends: [angular.configs.templateRecommended, angular.configs.templateAccessibility],
  },
  border(
    ['src/**/*.ts'],
    '^wallet-client|/(services|shells|e2e|scripts)/',
    'The app takes the wallet client through TwcProvider only.',
  ),
  { files: ['src/providers/twc/**'], rules: { '@typescript-eslint/no-restricted-imports': 'off' } },
  border(
    ['src/providers/**/*.ts'],
    '^wallet-client|/(app|pages|components|directives|pipes)/(?!registry|app.provider)',
    'Providers open pages and sheets by name, through the registry.',
  ),
  border(
    ['src/platform/**/*.ts', 'src/models/**/*.ts'],
    '^wallet-client|/(app|pages|components|directives|pipes|providers)/',
    'The platform and the models know nothing of the app.',
  ),
  border(
    ['src/{components,directives,pipes}/**/*.ts'],
    '^wallet-client|/(app|pages)/(?!registry)',
    'Components open pages by name, through the registry.',
  ),
  border(
    ['wallet-client/**/*.ts'],
    '^@(angular|ionic|capacitor)/|/(src|services|shells|e2e|scripts)/',
    'The wallet client knows nothing of the app or the services.',
  ),
  border(
    ['services/**/*.ts'],
    '^@(angular|ionic|capacitor)/|/(src|shells|e2e)/',
    'The services know nothing of the app.',
  ),
]);
