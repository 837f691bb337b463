import { HOST_NAME, LOOPBACK } from './loopback';

const QUIET = [
  '--no-first-run',
  '--no-default-browser-check',
  '--no-service-autorun',
  '--no-pings',
  '--disable-background-networking',
  '--disable-breakpad',
  '--disable-client-side-phishing-detection',
  '--disable-component-extensions-with-background-pages',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-extensions',
  // A page that prints opens the system's own dialog.
  '--disable-print-preview',
  '--disable-quic',
  '--disable-search-engine-choice-screen',
  '--disable-spell-checking',
  '--disable-sync',
  '--hide-crash-restore-bubble',
  '--metrics-recording-only',
  // Some offices send even what a computer asks of itself through a proxy.
  '--no-proxy-server',
  // Else a bar across the window warns of our other flags.
  '--test-type',
  // On Windows a browser may start itself anew, and the new one has no pipe to us.
  '--do-not-de-elevate',
  '--edge-skip-compat-layer-relaunch',
];

const UNWANTED_FEATURES = [
  'AutofillServerCommunication',
  'CertificateTransparencyComponentUpdater',
  'DialMediaRouteProvider',
  'GlobalMediaControls',
  'MediaRouter',
  'OptimizationHints',
  'PaintHolding',
  'Translate',
];

export interface WindowFlags {
  address: string;
  /** The window's own browser profile: nothing of the user's browser is seen or touched. */
  profileFolder: string;
  /** Else it writes what is typed into the files of its profile. */
  isPrivate: boolean;
  /** Without a screen the window is there for a browser driver alone. */
  isHeadless: boolean;
  /** The port on which a development build lets a browser driver attach. */
  devtoolsPort: number | null;
}

/** How the browser becomes the program's window: no page of its own, no service, no name but ours. */
export function windowFlags(window: WindowFlags): string[] {
  const { address, profileFolder, isPrivate, isHeadless, devtoolsPort } = window;
  const flags = [
    ...QUIET,
    `--disable-features=${UNWANTED_FEATURES.join(',')}`,
    // By itself the name means ::1 too, where nobody listens, and Windows takes its time to say so.
    `--host-resolver-rules=MAP ${HOST_NAME} ${LOOPBACK}, MAP * ~NOTFOUND`,
    // The countdown of the focus timer must go on in a window that is covered.
    '--disable-background-timer-throttling',
    '--disable-backgrounding-occluded-windows',
    // Edge has a word of its own for it.
    ...(isPrivate ? ['--incognito', '--inprivate'] : []),
    // Writing clean text to the clipboard needs no permission.
    '--deny-permission-prompts',
    '--lang=vi',
    // Date fields follow the page's language, also in a browser that has no Vietnamese installed.
    '--enable-features=LangAttributeAwareFormControlUI',
    '--remote-debugging-pipe',
    `--user-data-dir=${profileFolder}`,
    `--app=${address}`,
    ...(isHeadless ? ['--headless=new', '--window-size=1280,820'] : ['--start-maximized']),
  ];
  if (devtoolsPort !== null) flags.push(`--remote-debugging-port=${devtoolsPort}`);
  // The browser's own sandbox refuses to start for root, and for nobody else.
  if (process.getuid?.() === 0) flags.push('--no-sandbox');
  return flags;
}
