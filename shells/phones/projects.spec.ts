// @vitest-environment jsdom
import { mkdir, mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import app from '../../src/assets/appConfig.json' with { type: 'json' };
import { ROOT } from '../../scripts/processes.mjs';
import { SHARE_SCHEMES, URL_SCHEMES } from '../links';
import { makeProjects } from './projects';

/**
 * Shared by all tests here, and their order counts: the first two read the trial projects made in
 * beforeAll, and the third turns the same projects into a release, with the network rules gone.
 */
let root: string;
/**
 * Takes the place of a built app. One index.html is enough, and the third test rewrites it to see
 * the new page arrive.
 */
let webDir: string;
/** Pictures take their time, and no test looks at them. */
const draw = () => Promise.resolve();

// Made once for all tests, since each call of makeProjects runs the Capacitor CLI for both
// platforms.
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), 'fernwick-phones-'));
  webDir = join(root, 'www');
  await mkdir(webDir);
  await writeFile(join(webDir, 'index.html'), '<head></head>');
  await makeProjects(root, { webDir, isTrial: true, draw });
});
afterAll(() => rm(root, { recursive: true }));

/**
 * Takes a path below root. DOMParser doesn't throw on malformed XML but gives a document with a
 * parsererror element, so without this check a broken file would only show up as missing entries.
 */
async function readXml(path: string): Promise<Document> {
  const text = await readFile(join(root, path), 'utf8');
  const document = new DOMParser().parseFromString(text, 'text/xml');
  expect(document.querySelector('parsererror')).toBeNull();
  return document;
}

it('tells Android how to start the app, and what it may use', async () => {
  const manifest = await readXml('android/app/src/main/AndroidManifest.xml');
  // Gives one attribute of all matching elements, in the order of the file. An element without it
  // adds null, which makes toEqual fail.
  const values = (selector: string, attribute: string) =>
    [...manifest.querySelectorAll(selector)].map((element) =>
      element.getAttribute(`android:${attribute}`),
    );
  // The child selectors leave out the data elements under queries, which name apps to share with
  // and are checked on the next line.
  expect(values('activity > intent-filter > data', 'scheme')).toEqual(URL_SCHEMES);
  expect(values('queries data', 'scheme')).toEqual(SHARE_SCHEMES);
  expect(values('activity', 'screenOrientation')).toEqual(['portrait']);
  expect(values('application', 'allowBackup')).toEqual(['false']);
  const rulesOf = (name: string) =>
    readXml(`android/app/src/main/res/${values('application', name)[0]!.slice(1)}.xml`);
  await rulesOf('dataExtractionRules');
  const network = await rulesOf('networkSecurityConfig');
  expect(network.querySelector('[includeSubdomains="true"]')?.textContent).toBe('localhost');
  // The whole list is compared, so a permission that a new template brings along fails here.
  // INTERNET comes from the template, the other three from configureAndroid.
  expect(values('uses-permission', 'name')).toEqual(
    ['INTERNET', 'CAMERA', 'POST_NOTIFICATIONS', 'USE_BIOMETRIC'].map(
      (name) => `android.permission.${name}`,
    ),
  );

  const gradle = await readFile(join(root, 'android/app/build.gradle'), 'utf8');
  expect(gradle).toContain('applicationId "org.fernwick.wallet"');
  expect(gradle).toMatch(
    new RegExp(`versionCode ${app.androidVersion}\\s+versionName "${app.version}"`),
  );
  const strings = await readXml('android/app/src/main/res/values/strings.xml');
  expect(strings.querySelector('[name="app_name"]')?.textContent).toBe('Fernwick');

  const plugins = await readFile(
    join(root, 'android/app/src/main/assets/capacitor.plugins.json'),
    'utf8',
  );
  expect(plugins).toContain('@capacitor/app');
  // Nobody has put its keys there.
  expect(plugins).not.toContain('push-notifications');

  // The test hands makeProjects an absolute webDir, so a relative one in both copies shows that it
  // was rewritten.
  for (const copy of ['android/app/src/main/assets', 'ios/App/App']) {
    const text = await readFile(join(root, copy, 'capacitor.config.json'), 'utf8');
    const { webDir: builtIn } = JSON.parse(text) as { webDir: string };
    expect(isAbsolute(builtIn)).toBe(false);
  }

  const code = 'android/app/src/main/java/org/fernwick/wallet';
  const activity = await readFile(join(root, code, 'MainActivity.java'), 'utf8');
  expect(activity).toContain('registerPlugin(DiskPlugin.class)');
  const disk = await readFile(join(root, code, 'DiskPlugin.java'), 'utf8');
  expect(disk).toContain('Os.fsync');
  // The other plugin writes there.
  const plugin =
    'node_modules/@aparajita/capacitor-secure-storage/android/src/main/java/com/aparajita';
  // Read from the installed plugin instead of written down here: if an update renamed its
  // preferences, flushSecrets would commit another file and report success while the secrets were
  // still unwritten.
  const secrets = await readFile(
    join(ROOT, plugin, 'capacitor/securestorage/SecureStorage.java'),
    'utf8',
  );
  const [, place] = /SHARED_PREFERENCES =\s*"(\w+)"/.exec(secrets)!;
  expect(disk).toContain(`getSharedPreferences("${place}"`);
});

it('tells iOS how to start the app, and what it may use', async () => {
  const plist = await readXml('ios/App/App/Info.plist');
  // A plist pairs each key with the element right after it. Only keys of the outermost dict are
  // searched, so nested ones such as CFBundleURLName aren't found, and a missing key throws.
  const entry = (name: string) => {
    const key = [...plist.querySelectorAll('plist > dict > key')].find(
      ({ textContent }) => textContent === name,
    );
    return key!.nextElementSibling!;
  };
  const texts = (element: Element) =>
    [...element.querySelectorAll('string')].map(({ textContent }) => textContent);
  // The strings come from all depths in file order: first the CFBundleURLName, which Xcode fills
  // in, then the schemes.
  expect(texts(entry('CFBundleURLTypes'))).toEqual([
    '$(PRODUCT_BUNDLE_IDENTIFIER)',
    ...URL_SCHEMES,
  ]);
  expect(texts(entry('LSApplicationQueriesSchemes'))).toEqual(SHARE_SCHEMES);
  expect(entry('CFBundleDisplayName').textContent).toBe('Fernwick');
  expect(entry('NSCameraUsageDescription').textContent).toContain('scan');
  expect(entry('NSFaceIDUsageDescription').textContent).toContain('Face ID');
  // The iPad has a key of its own, and the other orientations have to go from both.
  for (const device of ['', '~ipad']) {
    expect(texts(entry(`UISupportedInterfaceOrientations${device}`))).toEqual([
      'UIInterfaceOrientationPortrait',
    ]);
  }

  // The registration is inserted after the controller.add line that HEAR_ONLY_THE_APP brings, so a
  // match also shows that both lists of changes were applied in that order.
  expect(await readFile(join(root, 'ios/App/App/SceneDelegate.swift'), 'utf8')).toMatch(
    /registerPluginInstance\(DiskPlugin\(\)\)[^]+class DiskPlugin: CAPPlugin/,
  );

  // The pages of others, in frames, can't use the phone.
  const scene = await readFile(join(root, 'ios/App/App/SceneDelegate.swift'), 'utf8');
  expect(scene).toContain('rootViewController = AppViewController()');
  expect(scene).toMatch(/class AppViewController: CAPBridgeViewController[^]+\.isMainFrame/);

  const project = await readFile(join(root, 'ios/App/App.xcodeproj/project.pbxproj'), 'utf8');
  // The setting stands once for each of two build configurations, and both must have the new
  // version.
  expect(project.match(/MARKETING_VERSION = .*/g)).toEqual(
    Array(2).fill(`MARKETING_VERSION = ${app.version};`),
  );
  expect(project.match(/PRODUCT_BUNDLE_IDENTIFIER = .*/g)).toContain(
    'PRODUCT_BUNDLE_IDENTIFIER = org.fernwick.wallet;',
  );
});

it('brings them up to date, and keeps what people added and changed', async () => {
  const file = (path: string) => join(root, 'android', path);
  // Without the m flag, /$/ matches only the end of the text, so that pattern appends.
  const edit = async (path: string, from: string | RegExp, to: string) =>
    writeFile(file(path), (await readFile(file(path), 'utf8')).replace(from, to));
  await writeFile(file('release.jks'), 'signing keys');
  await edit('app/build.gradle', /$/, '// Written by hand\n');
  // This edits the very line that a release build drops from the template, so both sides have
  // changed it. The addition to build.gradle touches nothing that the template changes.
  await edit('app/src/main/AndroidManifest.xml', 'network_rules', 'own_rules');
  await writeFile(join(webDir, 'index.html'), '<head>The next release</head>');

  const behind = await makeProjects(root, { webDir, isTrial: false, draw });
  // Only the file with the clash is reported, by its full path, and it keeps the hand-made text.
  expect(behind).toEqual([file('app/src/main/AndroidManifest.xml')]);
  expect(await readFile(file('release.jks'), 'utf8')).toBe('signing keys');
  expect(await readFile(file('app/build.gradle'), 'utf8')).toContain('// Written by hand');
  expect(await readFile(behind[0], 'utf8')).toContain('own_rules');
  const page = await readFile(file('app/src/main/assets/public/index.html'), 'utf8');
  expect(page).toContain('The next release');
  // Only trials need it.
  await expect(readFile(file('app/src/main/res/xml/network_rules.xml'))).rejects.toThrow('ENOENT');
  // Part of NSAllowsLocalNetworking, which the trial put there: an update also takes out what the
  // template no longer has.
  expect(await readFile(join(root, 'ios/App/App/Info.plist'), 'utf8')).not.toContain('LocalNetw');
});

// Here android holds only a file that makeProjects never wrote. The check of both folders comes
// before any draft is made, so the refusal leaves the keys as they were.
it('touches no project that was made in another way', async () => {
  const other = join(root, 'other');
  await mkdir(join(other, 'android'), { recursive: true });
  await writeFile(join(other, 'android/release.jks'), 'signing keys');
  await expect(makeProjects(other, { webDir, isTrial: true, draw })).rejects.toThrow(
    'Move it away',
  );
  expect(await readFile(join(other, 'android/release.jks'), 'utf8')).toBe('signing keys');
});
