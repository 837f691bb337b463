import { copyOf, first, isNamed, textOf, walk, type XmlElement } from '../xml';
import { setProperty } from './markup';

/** The grey of a prompt gives way to the format that the control has for what is typed into it (`w:sdtPr`, `w:rPr`). */
function giveFormat(properties: XmlElement, run: XmlElement): void {
  const formats = first(properties, 'rPr');
  const own = first(run, 'rPr');
  if (formats) {
    run.children = run.children.filter((child) => child !== own);
    run.children.unshift(copyOf(formats));
  } else if (own) {
    // Its character style has another id in each language of Word.
    setProperty(own, 'rStyle', null);
  }
}

function release(control: XmlElement): void {
  const properties = first(control, 'sdtPr');
  if (!properties) return;
  const isPrompt = first(properties, 'showingPlcHdr');
  setProperty(properties, 'dataBinding', null);
  setProperty(properties, 'showingPlcHdr', null);
  const date = first(properties, 'date');
  // The earlier day, which the calendar would open with.
  for (const name in date?.attributes) if (name.endsWith('fullDate')) delete date!.attributes[name];
  if (!isPrompt) return;
  walk(first(control, 'sdtContent')!, (node) => {
    if (isNamed(node, 'r')) giveFormat(properties, node);
  });
}

/**
 * A content control does not always own its text. With `w:dataBinding`, Word puts the bound value back when it
 * opens the file; with `w:showingPlcHdr`, the text is a grey prompt that the first key replaces. The answer, called
 * before saving, makes the text its own in every control that was written in meanwhile.
 */
export function watchContentControls(part: XmlElement): () => void {
  const texts = new Map<XmlElement, string>();
  walk(part, (node) => {
    if (isNamed(node, 'sdt')) texts.set(node, textOf(first(node, 'sdtContent')));
  });
  return () => {
    for (const [control, text] of texts) if (textOf(first(control, 'sdtContent')) !== text) release(control);
  };
}
