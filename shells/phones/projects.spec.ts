// @vitest-environment jsdom
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import capacitor from '../../capacitor.config';
import { ROOT } from '../../scripts/processes.mjs';
import { SHARE_SCHEMES, URL_SCHEMES } from '../links';
import { makeProjects } from './projects';

let root: string;

beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'fernwick-phones-'));
  await mkdir(join(root, 'www'));
  await writeFile(join(root, 'www/index.html'), '<head></head>');
  await writeFile(join(root, 'package.json'), '{}');
  await writeFile(
    join(root, 'capacitor.config.json'),
    JSON.stringify({ ...capacitor, webDir: 'www' }),
  );
  await symlink(join(ROOT, 'node_modules'), join(root, 'node_modules'), 'junction');
  await makeProjects(root, '1.2.3');
});
afterAll(() => rm(root, { recursive: true }));

async function readXml(path: string): Promise<Document> {
  const text = await readFile(join(root, path), 'utf8');
  const document = new DOMParser().parseFromString(text, 'text/xml');
  expect(document.querySelector('parsererror')).toBeNull();
  return document;
}

it('tells Android how to start the app, and what it may use', async () => {
  const manifest = await readXml('android/app/src/main/AndroidManifest.xml');
  const values = (selector: string, attribute: string) =>
    [...manifest.querySelectorAll(selector)].map((element) =>
      element.getAttribute(`android:${attribute}`),
    );
  expect(values('activity > intent-filter > data', 'scheme')).toEqual(URL_SCHEMES);
  expect(values('queries data', 'scheme')).toEqual(SHARE_SCHEMES);
  expect(values('activity', 'screenOrientation')).toEqual(['portrait']);
  expect(values('application', 'allowBackup')).toEqual(['false']);
  for (const rules of ['dataExtractionRules', 'networkSecurityConfig']) {
    await readXml(`android/app/src/main/res/${values('application', rules)[0]!.slice(1)}.xml`);
  }
  expect(values('uses-permission', 'name')).toEqual(
    ['INTERNET', 'CAMERA', 'POST_NOTIFICATIONS', 'USE_BIOMETRIC'].map(
      (name) => `android.permission.${name}`,
    ),
  );

  const gradle = await readFile(join(root, 'android/app/build.gradle'), 'utf8');
  expect(gradle).toContain('applicationId "org.fernwick.wallet"');
  expect(gradle).toMatch(/versionCode 1002003\s+versionName "1.2.3"/);
  const strings = await readXml('android/app/src/main/res/values/strings.xml');
  expect(strings.querySelector('[name="app_name"]')?.textContent).toBe('Fernwick');

  const plugins = await readFile(
    join(root, 'android/app/src/main/assets/capacitor.plugins.json'),
    'utf8',
  );
  expect(plugins).toContain('@capacitor/app');
  // Nobody has put its keys there.
  expect(plugins).not.toContain('push-notifications');
});

it('tells iOS how to start the app, and what it may use', async () => {
  const plist = await readXml('ios/App/App/Info.plist');
  const entry = (name: string) => {
    const key = [...plist.querySelectorAll('plist > dict > key')].find(
      ({ textContent }) => textContent === name,
    );
    return key!.nextElementSibling!;
  };
  const texts = (element: Element) =>
    [...element.querySelectorAll('string')].map(({ textContent }) => textContent);
  expect(texts(entry('CFBundleURLTypes'))).toEqual([
    '$(PRODUCT_BUNDLE_IDENTIFIER)',
    ...URL_SCHEMES,
  ]);
  expect(texts(entry('LSApplicationQueriesSchemes'))).toEqual(SHARE_SCHEMES);
  expect(entry('CFBundleDisplayName').textContent).toBe('Fernwick');
  expect(entry('NSCameraUsageDescription').textContent).toContain('scan');
  expect(entry('NSFaceIDUsageDescription').textContent).toContain('Face ID');
  for (const device of ['', '~ipad']) {
    expect(texts(entry(`UISupportedInterfaceOrientations${device}`))).toEqual([
      'UIInterfaceOrientationPortrait',
    ]);
  }

  const project = await readFile(join(root, 'ios/App/App.xcodeproj/project.pbxproj'), 'utf8');
  expect(project.match(/MARKETING_VERSION = .*/g)).toEqual(
    Array(2).fill('MARKETING_VERSION = 1.2.3;'),
  );
  expect(project.match(/PRODUCT_BUNDLE_IDENTIFIER = .*/g)).toContain(
    'PRODUCT_BUNDLE_IDENTIFIER = org.fernwick.wallet;',
  );
});
