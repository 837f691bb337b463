/** A run of row or column numbers that belongs to `owner`. */
export interface Span<Owner> {
  from: number;
  to: number;
  owner: Owner;
}

/** The place of the first span that ends at or after the number. The spans are in order and never overlap. */
function placeOf<Owner>(spans: readonly Span<Owner>[], number: number): number {
  let low = 0;
  let high = spans.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (spans[middle]!.to < number) low = middle + 1;
    else high = middle;
  }
  return low;
}

export function ownerOf<Owner>(spans: readonly Span<Owner>[], number: number): Owner | undefined {
  const span = spans[placeOf(spans, number)];
  return span && span.from <= number ? span.owner : undefined;
}

/** Gives the numbers from `from` to `to` to an owner, except those that already have one. */
export function claim<Owner>(spans: Span<Owner>[], from: number, to: number, owner: Owner): void {
  let place = placeOf(spans, from);
  for (let start = from; start <= to; place += 1) {
    const next = spans[place];
    if (!next || next.from > start) {
      const end = next ? Math.min(to, next.from - 1) : to;
      spans.splice(place, 0, { from: start, to: end, owner });
      start = end + 1;
    } else {
      start = next.to + 1;
    }
  }
}
