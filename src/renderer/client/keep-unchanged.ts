type Plain = Record<string, unknown>;

function isPlain(value: unknown): value is Plain {
  return typeof value === 'object' && value !== null && Object.getPrototypeOf(value) === Object.prototype;
}

/** Records are found again by their id, wherever a change of order has put them. */
function recordsById(items: readonly unknown[]): Map<unknown, unknown> {
  return new Map(items.filter(isPlain).map((item) => [item.id, item]));
}

function keepItems(before: readonly unknown[], after: readonly unknown[]): readonly unknown[] {
  let known: Map<unknown, unknown> | undefined;
  const items = after.map((item, index) => {
    if (!isPlain(item) || item.id === undefined) return keepUnchanged(before[index], item);
    known ??= recordsById(before);
    return keepUnchanged(known.get(item.id), item);
  });
  const isSame = items.length === before.length && items.every((item, index) => item === before[index]);
  return isSame ? before : items;
}

function keepFields(before: Plain, after: Plain): Plain {
  const keys = Object.keys(after);
  // Copied only once there is an old part to put in: a sheet alone brings 30,000 flat records.
  let fields = after;
  let isSame = keys.length === Object.keys(before).length;
  for (const key of keys) {
    const old = before[key];
    const fresh = after[key];
    const kept = keepUnchanged(old, fresh);
    isSame &&= kept === old && (old !== undefined || Object.hasOwn(before, key));
    if (kept === fresh) continue;
    if (fields === after) fields = { ...after };
    fields[key] = kept;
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
