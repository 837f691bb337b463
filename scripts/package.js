import { execFileSync } from 'node:child_process';
import {
  cpSync,
  existsSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  realpathSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { isBuiltin } from 'node:module';
import { tmpdir } from 'node:os';
import { basename, dirname, join, relative } from 'node:path';
import { prepare, ROOT } from './prepare.js';

/** What is made: a folder that runs on this kind of system with nothing but a browser. The tests name a new one. */
const [, , RELEASE = join(ROOT, 'release', 'QOR')] = process.argv;
const EXECUTABLE = join(RELEASE, process.platform === 'win32' ? 'qor.exe' : 'qor');

/** Listed as dependencies, but used only to install, to draw PDF pages outside a browser, or on other systems. */
const NEVER_LOADED = new Set([
  ...['prebuild-install', '@napi-rs/canvas', 'node-readable-to-web-readable-stream'],
  ...(process.platform === 'win32' ? ['@napi-rs/keyring'] : []),
]);
/** What compiling the database library needs and leaves behind. */
const BUILD_LEFTOVER =
  /^node_modules\/better-sqlite3-multiple-ciphers\/(deps|src|build\/(?!Release(\/better_sqlite3\.node)?$))/;
const LICENCE_FILE = /^(licen[cs]e|copying|notice)/i;
/** Node.js looks for this text in itself to learn whether it carries a script. */
const SEA_FUSE = 'NODE_SEA_FUSE_fce680ab2cc467b6e072b8b5df1996b2';

/** The last day on which a version of Node.js gets security fixes. */
const SUPPORTED_UNTIL = new Map([
  [20, '2026-04-30'],
  [21, '2024-06-01'],
  [22, '2027-04-30'],
  [23, '2025-06-01'],
  [24, '2028-04-30'],
  [25, '2026-06-01'],
  [26, '2029-04-30'],
]);

/** @param {string} folder */
const manifestOf = (folder) => JSON.parse(readFileSync(join(folder, 'package.json'), 'utf8'));

/** Builds into the release, never into `dist`: `npm start` must not open the user's real data. Answers the packages that the main process loads. */
async function buildProgram() {
  process.env.NODE_ENV = 'production';
  const vite = await import('vite');
  /** @param {string} config @param {string} folder */
  const build = (config, folder) =>
    vite.build({
      configFile: join(ROOT, config),
      mode: 'packaged',
      logLevel: 'warn',
      build: { outDir: join(RELEASE, 'dist', folder), sourcemap: false },
    });
  const [main] = await Promise.all([
    build('vite.main.config.ts', 'main'),
    build('vite.config.ts', 'main/renderer'),
    build('vite.bridge.config.ts', 'bridge'),
  ]);
  const { output } = /** @type {import('vite').Rolldown.RolldownOutput} */ (main);
  const imports = output.flatMap((file) =>
    file.type === 'chunk' ? [...file.imports, ...file.dynamicImports] : [],
  );
  return imports
    .filter((name) => !isBuiltin(name) && !output.some(({ fileName }) => fileName === name))
    .map((name) => name.split('/', name.startsWith('@') ? 2 : 1).join('/'));
}

/**
 * The folders of these packages and of all they need, as Node.js finds them from a folder. Optional packages for
 * other systems are not installed.
 * @param {string[]} names
 */
function packageFolders(names, from = ROOT, found = new Set(/** @type {string[]} */ ([]))) {
  for (const name of names.filter((wanted) => !NEVER_LOADED.has(wanted))) {
    let above = from;
    while (!existsSync(join(above, 'node_modules', name)) && relative(ROOT, above) !== '')
      above = dirname(above);
    const folder = join(above, 'node_modules', name);
    if (!existsSync(folder) || found.has(folder)) continue;
    found.add(folder);
    const { dependencies, optionalDependencies } = manifestOf(folder);
    packageFolders(Object.keys({ ...dependencies, ...optionalDependencies }), folder, found);
  }
  return found;
}

/** @param {string[]} names */
function copyPackages(names) {
  /** @param {string} path */
  const filter = (path) => !BUILD_LEFTOVER.test(relative(ROOT, path).replaceAll('\\', '/'));
  for (const folder of packageFolders(names)) {
    cpSync(folder, join(RELEASE, relative(ROOT, folder)), { recursive: true, filter });
  }
}

/**
 * A copy of this Node.js with the launcher in it, a "single executable application": so the firewall's rules and
 * the start-up entry name the program itself.
 */
async function makeExecutable() {
  const work = mkdtempSync(join(tmpdir(), 'qor-package-'));
  const [config, blob] = [join(work, 'sea.json'), join(work, 'sea.blob')];
  const isMac = process.platform === 'darwin';
  try {
    writeFileSync(
      config,
      JSON.stringify({ main: 'launcher.cjs', output: blob, disableExperimentalSEAWarning: true }),
    );
    execFileSync(process.execPath, ['--experimental-sea-config', config], {
      cwd: join(ROOT, 'scripts'),
      stdio: 'pipe',
    });
    cpSync(realpathSync(process.execPath), EXECUTABLE);
    if (isMac) execFileSync('codesign', ['--remove-signature', EXECUTABLE]);
    const postject = [join(ROOT, 'node_modules/postject/dist/cli.js'), EXECUTABLE, 'NODE_SEA_BLOB', blob];
    const segment = isMac ? ['--macho-segment-name', 'NODE_SEA'] : [];
    execFileSync(process.execPath, [...postject, '--sentinel-fuse', SEA_FUSE, ...segment], { stdio: 'pipe' });
    if (isMac) execFileSync('codesign', ['--sign', '-', EXECUTABLE]);
    if (process.platform === 'win32') {
      await nameExecutable();
      hideConsole();
    }
  } finally {
    rmSync(work, { recursive: true, force: true });
  }
  // Only a script on the disk can import modules.
  writeFileSync(join(RELEASE, 'dist/main/load.cjs'), 'module.exports = (script) => import(script);\n');
}

/** Windows names the program by its own resources: in the firewall's question, and in its list of start-up programs. */
async function nameExecutable() {
  const US_ENGLISH = { lang: 1033, codepage: 1200 };
  const { Data, NtExecutable, NtExecutableResource, Resource } = await import('resedit');
  // Node.js is signed, which no changed copy can be.
  const executable = NtExecutable.from(readFileSync(EXECUTABLE), { ignoreCert: true });
  const resources = NtExecutableResource.from(executable);
  const [info = Resource.VersionInfo.createEmpty()] = Resource.VersionInfo.fromEntries(resources.entries);
  const { version } = manifestOf(ROOT);
  info.setStringValues(US_ENGLISH, {
    ...{ CompanyName: 'QOR', ProductName: 'QOR', FileDescription: 'QOR' },
    ...{ FileVersion: version, ProductVersion: version, InternalName: 'qor', OriginalFilename: 'qor.exe' },
  });
  info.outputToResourceEntries(resources.entries);
  const icon = Data.RawIconItem.from(readFileSync(join(ROOT, 'resources/icon.png')), 256, 256, 32);
  Resource.IconGroupEntry.replaceIconsForResource(resources.entries, 1, US_ENGLISH.lang, [icon]);
  resources.outputResource(executable);
  writeFileSync(EXECUTABLE, Buffer.from(executable.generate()));
}

/** Windows opens a console for a program unless `Subsystem` in its PE optional header says that it has windows. */
function hideConsole() {
  const PE_OFFSET_AT = 0x3c;
  const SUBSYSTEM_AT = 4 + 20 + 68;
  const IMAGE_SUBSYSTEM_WINDOWS_GUI = 2;
  const bytes = readFileSync(EXECUTABLE);
  bytes.writeUInt16LE(IMAGE_SUBSYSTEM_WINDOWS_GUI, bytes.readUInt32LE(PE_OFFSET_AT) + SUBSYSTEM_AT);
  writeFileSync(EXECUTABLE, bytes);
}

/** @param {string} folder */
function packageNotice(folder) {
  const { name, version, license, author } = manifestOf(folder);
  const texts = readdirSync(folder, { recursive: true, encoding: 'utf8' })
    .filter((path) => LICENCE_FILE.test(basename(path)) && !path.includes('node_modules'))
    .map((path) => readFileSync(join(folder, path), 'utf8'));
  const holder = author ? `, by ${author.name ?? author}` : '';
  return [`${name} ${version} (${license ?? 'see below'})${holder}`, ...texts].join('\n\n');
}

/** Also for Node.js and for the packages that are built into the window's scripts. */
function writeNotices() {
  const others = join(ROOT, 'resources/licenses');
  const notices = [
    ...[...packageFolders(Object.keys(manifestOf(ROOT).dependencies))].sort().map(packageNotice),
    ...readdirSync(others).map(
      (name) => `${basename(name, '.txt')}\n\n${readFileSync(join(others, name), 'utf8')}`,
    ),
  ];
  writeFileSync(join(RELEASE, 'THIRD-PARTY-NOTICES.txt'), notices.join(`\n\n${'='.repeat(80)}\n\n`));
}

/** The program listens on the network with the Node.js that packages it. */
function warnOfOldNode() {
  const today = new Date().toISOString().slice(0, 10);
  const until = SUPPORTED_UNTIL.get(Number.parseInt(process.versions.node, 10));
  if (!until || until >= today) return;
  const supported = [...SUPPORTED_UNTIL].filter(([, day]) => day >= today).map(([version]) => version);
  console.warn(
    `It holds Node.js ${process.version}, which has had no security fixes since ${until}. For a release, run this with Node.js ${supported.join(' or ')}.`,
  );
}

prepare();
if (!process.argv[2]) rmSync(RELEASE, { recursive: true, force: true });
copyPackages(await buildProgram());
for (const name of ['icon.png', 'controls.manifest'])
  cpSync(join(ROOT, 'resources', name), join(RELEASE, 'resources', name));
const { name, version, type } = manifestOf(ROOT);
writeFileSync(join(RELEASE, 'package.json'), JSON.stringify({ name, version, type }));
await makeExecutable();
writeNotices();
console.log(`The program is ${EXECUTABLE}`);
warnOfOldNode();
