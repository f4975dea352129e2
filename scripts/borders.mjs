import { posix, relative, sep } from 'node:path';
import { ROOT } from './processes.mjs';

const SCREENS = ['src/app', 'src/pages', 'src/components', 'src/directives', 'src/pipes'];
const FRAMEWORKS = ['@angular', '@ionic', '@capacitor', '@aparajita'];

/**
 * What the files of a folder may not import. All borders around a file hold for it.
 * @type {{ folder: string; closed: string[]; open?: string; except?: string; message: string }[]}
 */
const BORDERS = [
  {
    folder: 'src',
    closed: ['services', 'shells', 'e2e', 'scripts'],
    message: 'The app knows nothing of what runs beside it.',
  },
  {
    folder: 'src',
    except: 'src/providers/twc',
    closed: ['wallet-client'],
    open: 'wallet-client/coins',
    message:
      'The app takes the wallet client through TwcProvider, and only facts about coins else.',
  },
  {
    folder: 'src/providers',
    closed: SCREENS,
    open: 'src/pages/registry',
    message: 'Providers open pages and sheets by name, through the registry.',
  },
  {
    folder: 'src/components',
    closed: ['src/app', 'src/pages'],
    open: 'src/pages/registry',
    message: 'Components open pages by name, through the registry.',
  },
  {
    folder: 'src/platform',
    closed: [...SCREENS, 'src/providers'],
    message: 'The platform knows nothing of the app.',
  },
  {
    folder: 'src/models',
    closed: [...SCREENS, 'src/providers', 'src/platform'],
    message: 'The models know nothing of the app.',
  },
  {
    folder: 'wallet-client',
    closed: ['src', 'services', 'shells', 'e2e', 'scripts', ...FRAMEWORKS],
    message: 'The wallet client knows nothing of the app or the services.',
  },
  {
    folder: 'services',
    closed: ['src', 'shells', 'e2e', ...FRAMEWORKS],
    message: 'The services know nothing of the app.',
  },
];

/**
 * An ESLint rule that keeps folders apart. Types may cross a border, as they leave no trace in the
 * running code.
 * @type {import('eslint').Rule.RuleModule}
 */
export const borders = {
  create(context) {
    const file = relative(ROOT, context.filename).replaceAll(sep, '/');
    const near = BORDERS.filter(({ folder, except }) => isIn(file, folder) && !isIn(file, except));

    /** @param {any} node */
    function check({ source, importKind, exportKind, specifiers = [] }) {
      if (typeof source?.value !== 'string') return;
      const kinds = specifiers.map((/** @type {any} */ specifier) => specifier.importKind);
      if ([importKind, exportKind].includes('type')) return;
      if (kinds.length && kinds.every((/** @type {string} */ kind) => kind === 'type')) return;

      const path = source.value;
      const target = path.startsWith('.') ? posix.join(posix.dirname(file), path) : path;
      const border = near.find(
        ({ closed, open }) => closed.some((folder) => isIn(target, folder)) && target !== open,
      );
      if (border) context.report({ node: source, message: border.message });
    }
    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

/**
 * @param {string} path
 * @param {string} [folder]
 */
function isIn(path, folder) {
  return path === folder || path.startsWith(`${folder}/`);
}
