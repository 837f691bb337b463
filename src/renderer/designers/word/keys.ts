/*
 * Turns key presses into commands for the Word designer without carrying them out. `stepCommand`
 * covers undo and redo and needs no view, while `keyCommand` works out selection moves, edits and
 * opening from the view and the current selection. Null means that the key has no command here.
 */
import type { WordEditObject } from '../session/design-session';
import {
  moveWordSelection,
  paragraphOf,
  selectedParagraphs,
  tabWordSelection,
  WORD_ARROWS,
  type WordSelection,
  type WordView,
} from './selection';

export type WordCommand =
  | { kind: 'select'; selection: WordSelection }
  | { kind: 'edit'; edit: WordEditObject }
  | { kind: 'open' }
  | { kind: 'undo' | 'redo' };

type KeyPress = Pick<KeyboardEvent, 'key' | 'shiftKey' | 'ctrlKey' | 'metaKey' | 'altKey'>;

const TOGGLES = new Map<string, 'bold' | 'italic' | 'underline'>([
  ['b', 'bold'],
  ['i', 'italic'],
  ['u', 'underline'],
]);

const isArrow = (key: string): key is keyof typeof WORD_ARROWS => Object.hasOwn(WORD_ARROWS, key);

/** Needs no selection: an undo may take away the paragraph that was selected. */
export function stepCommand({ key, ctrlKey, metaKey, altKey, shiftKey }: KeyPress): WordCommand | null {
  // Alt is ruled out because AltGr reaches the browser as Ctrl+Alt on Windows, where it types
  // characters.
  if (altKey || !(ctrlKey || metaKey)) return null;
  // With Shift held the key arrives as "Z", so it is lowered before comparing.
  const letter = key.toLowerCase();
  if (letter === 'z') return { kind: shiftKey ? 'redo' : 'undo' };
  return letter === 'y' ? { kind: 'redo' } : null;
}

/** What a key does while no paragraph is being typed over. A letter is no command: it goes into the editor. */
export function keyCommand(view: WordView, selection: WordSelection, press: KeyPress): WordCommand | null {
  const { key } = press;
  const look = paragraphOf(view, selection.paragraph)?.look;
  if (!look || press.altKey) return null;
  const paragraphs = selectedParagraphs(view, selection);
  if (press.ctrlKey || press.metaKey) {
    const toggle = TOGGLES.get(key.toLowerCase());
    // The focused paragraph alone decides the direction: if it is bold, Ctrl+B takes bold off all
    // the selected paragraphs, also where they were mixed.
    return toggle
      ? { kind: 'edit', edit: { kind: 'format', paragraphs, font: { [toggle]: !look[toggle] } } }
      : null;
  }
  if (isArrow(key)) return { kind: 'select', selection: moveWordSelection(view, selection, key) };
  if (key === 'Tab')
    return { kind: 'select', selection: tabWordSelection(view, selection, press.shiftKey ? -1 : 1) };
  if (key === 'Enter' || key === 'F2') return { kind: 'open' };
  return key === 'Delete' || key === 'Backspace'
    ? { kind: 'edit', edit: { kind: 'clear', paragraphs } }
    : null;
}
