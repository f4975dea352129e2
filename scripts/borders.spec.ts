/*
 * Tests the import borders by linting one line of code at a time, as if it stood in a given file.
 * Each row of the table holds that file's path, the code and whether it may pass. The files
 * needn't exist, as the linter gets the code as text and uses the path only to choose the borders.
 */
import { Linter } from 'eslint';
import { join } from 'node:path';
import tseslint from 'typescript-eslint';
import { borders } from './borders.mjs';
import { ROOT } from './processes.mjs';

// Relative imports are resolved from the file's folder: from src/pages/home,
// '../../../wallet-client/key' becomes wallet-client/key, which is closed there. Rows with `type`
// pass even where the folder is closed, and wallet-client/coins passes as the one open path.
it.each([
  ['src/pages/home/home.page.ts', `import { Key } from 'wallet-client'`, false],
  ['src/pages/home/home.page.ts', `import { type Wallet } from 'wallet-client'`, true],
  ['src/pages/home/home.page.ts', `import { Key } from '../../../wallet-client/key'`, false],
  ['src/pages/home/home.page.ts', `import { coins } from 'wallet-client/coins'`, true],
  ['src/pages/home/home.page.ts', `import { PORTS } from '../../../services/ports'`, false],
  ['src/pages/home/home.page.ts', `import { Lock } from '../../providers/lock/lock'`, true],
  ['src/providers/twc/twc.provider.ts', `await import('wallet-client')`, true],
  ['src/providers/twc/twc.provider.ts', `import { Home } from '../../pages/home/home.page'`, false],
  ['src/providers/lock/lock.ts', `await import('wallet-client')`, false],
  ['src/providers/lock/lock.ts', `import { App } from '../app/app.provider'`, true],
  ['src/providers/lock/lock.ts', `import { App } from '../../app/app'`, false],
  ['src/providers/lock/lock.ts', `import { loadPage } from '../../pages/registry'`, true],
  ['src/components/tabs/tabs.ts', `export * from '../../pages/home/home.page'`, false],
  ['src/platform/share/share.ts', `import { Lock } from '../../providers/lock/lock'`, false],
  ['src/platform/share/share.ts', `import type { B } from '../../../shells/desktop/bridge'`, true],
  ['src/models/wallet.ts', `import { Lock } from '../providers/lock/lock'`, false],
  ['wallet-client/key.ts', `import { Injectable } from '@angular/core'`, false],
  ['wallet-client/key.ts', `import { chains } from '../services/chains/chains'`, false],
  ['services/main.ts', `import { Key } from '../wallet-client/key'`, true],
  ['services/main.ts', `import { Lock } from '../src/providers/lock/lock'`, false],
])('%s: %s', (file, code, allowed) => {
  // `cwd` is the root, so that the absolute path given below matches the `files` pattern. The
  // TypeScript parser is needed for type imports, which plain JavaScript doesn't have.
  const messages = new Linter({ cwd: ROOT }).verify(
    code,
    [
      {
        files: ['**/*.ts'],
        languageOptions: { parser: tseslint.parser },
        plugins: { fernwick: { rules: { borders } } },
        rules: { 'fernwick/borders': 'error' },
      },
    ],
    join(ROOT, file),
  );
  // One message at most, as the rule reports only the first border that an import crosses. Code
  // that can't be parsed would give a message too, so an allowed row also shows that it was read.
  expect(messages).toHaveLength(allowed ? 0 : 1);
});
