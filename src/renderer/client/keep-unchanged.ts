type Plain = Record<string, unknown>;

function isPlain(value: unknown): value is Plain {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}

/** Records are found again by their id, wherever a change of order has put them. */
function recordsById(items: readonly unknown[]): Map<unknown, unknown> {
  return new Map(items.filter(isPlain).map((item) => [item.id, item]));
}

function keepItems(before: readonly unknown[], after: readonly unknown[]): readonly unknown[] {
  const known = recordsById(before);
  const items = after.map((item, index) =>
    keepUnchanged(isPlain(item) && item.id !== undefined ? known.get(item.id) : before[index], item),
  );
  const isSame = items.length === before.length && items.every((item, index) => item === before[index]);
  return isSame ? before : items;
}

function keepFields(before: Plain, after: Plain): Plain {
  const keys = Object.keys(after);
  const fields: Plain = {};
  let isSame = keys.length === Object.keys(before).length;
  for (const key of keys) {
    fields[key] = keepUnchanged(before[key], after[key]);
    isSame &&= fields[key] === before[key] && Object.hasOwn(before, key);
  }
  return isSame ? before : fields;
}

function areSameBytes(before: Uint8Array, after: Uint8Array): boolean {
  if (before.length !== after.length) return false;
  // A plain loop: a PDF may have 80 million of them.
  for (let index = 0; index < after.length; index += 1) if (before[index] !== after[index]) return false;
  return true;
}

/**
 * The new value, with every part of it that equals the old one replaced by the old object. Every change of data
 * loads each screen again; so a row whose record stayed the same is not drawn again.
 */
export function keepUnchanged<Value>(before: unknown, after: Value): Value {
  if (before === after) return after;
  if (typeof after !== 'object') return after;
  if (Array.isArray(before) && Array.isArray(after)) return keepItems(before, after) as Value;
  if (isPlain(before) && isPlain(after)) return keepFields(before, after) as Value;
  if (before instanceof Uint8Array && after instanceof Uint8Array && areSameBytes(before, after))
    return before as Value;
  return after;
}
