import { clamp } from './numbers';

/** A colour as Office files write it: two hexadecimal digits each for red, green and blue, without "#". */
export const HEX_COLOR = /^[\da-f]{6}$/i;
export const MAX_CHANNEL = 255;

export type Channels = [red: number, green: number, blue: number];

export function channelsOf(hex: string): Channels {
  return [0, 2, 4].map((at) => Number.parseInt(hex.slice(at, at + 2), 16)) as Channels;
}

/** In capitals. What a calculation has pushed beyond a channel's range is cut off. */
export function hexOf(channels: readonly number[]): string {
  const digitsOf = (channel: number) => Math.round(clamp(channel, 0, MAX_CHANNEL)).toString(16);
  return channels.map((channel) => digitsOf(channel).padStart(2, '0').toUpperCase()).join('');
}
