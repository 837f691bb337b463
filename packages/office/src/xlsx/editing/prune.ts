import { elements, type XmlElement, type XmlNode } from '../../xml';

const isGone = (node: XmlNode) => typeof node !== 'string' && node.isGone === true;

/** Takes out what is marked as gone and every list that this empties; the other lists state their new lengths. */
export function prune(node: XmlElement): void {
  for (const child of node.children) if (typeof child !== 'string') prune(child);
  if (!node.children.some(isGone)) return;
  node.children = node.children.filter((child) => !isGone(child));
  const count = elements(node).length;
  if (node.attributes.count) node.attributes.count = String(count);
  if (count === 0) node.isGone = true;
}
