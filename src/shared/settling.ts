/**
 * The event that the page gets before the screen locks, before the question of unsaved designs and before the program
 * ends: what it has not sent by then would be lost. Its `detail` is a list, to which listeners add what to wait for.
 */
export const SETTLE_EVENT = 'qor:settle';
