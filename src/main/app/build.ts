import packageJson from '../../../package.json' with { type: 'json' };

/** Set by a build for installation; everything else is a development build. */
declare const QOR_IS_PACKAGED: boolean | undefined;

export const APP_NAME = 'QOR';
export const IS_PACKAGED = typeof QOR_IS_PACKAGED !== 'undefined' && QOR_IS_PACKAGED;
/** The application user model id, under which Windows lists the program's notifications. */
export const APP_ID = IS_PACKAGED ? 'app.qor.desktop' : 'app.qor.desktop.dev';
export const VERSION: string = packageJson.version;
