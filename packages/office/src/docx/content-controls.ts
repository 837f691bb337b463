import { first, isNamed, textOf, walk, type XmlElement } from '../xml';

function remove(parent: XmlElement | undefined, name: string): boolean {
  const node = first(parent, name);
  if (node) parent!.children.splice(parent!.children.indexOf(node), 1);
  return node !== undefined;
}

function release(control: XmlElement): void {
  const properties = first(control, 'sdtPr');
  remove(properties, 'dataBinding');
  if (!remove(properties, 'showingPlcHdr')) return;
  // The grey of a prompt comes from a character style, whose id differs with the language of Word.
  walk(first(control, 'sdtContent')!, (node) => {
    if (isNamed(node, 'r')) remove(first(node, 'rPr'), 'rStyle');
  });
}

/**
 * A content control does not always own its text. With `w:dataBinding`, Word puts the bound value back when it
 * opens the file; with `w:showingPlcHdr`, the text is a grey prompt that the first key replaces. The answer, called
 * before saving, makes the text its own in every control that was written in meanwhile.
 */
export function watchContentControls(body: XmlElement): () => void {
  const texts = new Map<XmlElement, string>();
  walk(body, (node) => {
    if (isNamed(node, 'sdt')) texts.set(node, textOf(first(node, 'sdtContent')));
  });
  return () => {
    for (const [control, text] of texts) if (textOf(first(control, 'sdtContent')) !== text) release(control);
  };
}
