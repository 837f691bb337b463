export const POINTS_PER_INCH = 72;
export const POINTS_PER_MM = POINTS_PER_INCH / 25.4;
/** The pixels of Office and of CSS alike, whatever the screen. */
export const PIXELS_PER_INCH = 96;
export const PIXELS_PER_POINT = PIXELS_PER_INCH / POINTS_PER_INCH;
export const POINTS_PER_PIXEL = POINTS_PER_INCH / PIXELS_PER_INCH;

/** In points, as Office rounds it: a little larger than the paper of that name in printing. */
export const A4 = Object.freeze({ width: 595.3, height: 841.9 });
