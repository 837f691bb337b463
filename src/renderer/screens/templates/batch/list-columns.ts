import { normalizeSearchText } from '@qor/core/text';
import type { BatchColumn } from './batch-rows';
import {
  ANYBODY,
  distanceOf,
  fieldTitleOf,
  isContact,
  isOrganisation,
  isPersonal,
  isRole,
  isSomebody,
  NAME,
  SERVED,
  type Title,
  titleOf,
  titlesOf,
} from './list-titles';

/**
 * Finds the column of a list that each of the batch means. Lists and forms may both name several people: a detail is taken
 * from a column that says the same detail, of those whom the form names before it or of nobody. Somebody else's is worse than
 * none.
 */

interface Named {
  column: BatchColumn;
  titles: readonly Title[];
  /** Whose detail it is, or whether others are details of it. */
  owner?: Named | undefined;
  isOwner?: boolean;
  /** Whether it names those whom the form is about. */
  isMain?: boolean;
}

/** Where a column is named: in which place, and by which of several rows of texts. */
export interface Naming {
  row: number;
  place: number;
}

const COUPLE = /^(?:cha|ba|bo|me|vo|chong)$/;

/** More than between any two headings. */
const FAR = 30;

/** How far the headings of a place are from a column, or infinitely. */
type Measure = (headings: readonly Title[], place: number) => number;

function closest(names: readonly Title[], headings: readonly Title[], isMain = false): number {
  let least = Number.POSITIVE_INFINITY;
  for (const name of names) {
    for (const heading of headings) least = Math.min(least, distanceOf(name, heading, isMain));
  }
  return least;
}

const isName = ({ detail }: Title) => detail === NAME;

/** The columns of a batch with what they say, and whose details they are. */
export function namesOf(columns: readonly BatchColumn[]): Named[] {
  const all = columns.map(
    (column): Named => ({ column, titles: column.names.map(column.field ? fieldTitleOf : titleOf) }),
  );
  const asked = all.filter(({ column }) => column.field);
  const people = asked.filter(({ titles }) => titles.some(isName));
  const main =
    people.find(({ titles }) => titles.some((title) => isName(title) && !title.further)) ??
    people.find(({ titles }) => titles.some(isRole));
  if (main) main.isMain = true;
  // "Đại lý" and "Nghệ sĩ" have details, too.
  const first =
    people[0] ?? asked.find(({ titles }) => titles.every((title) => !title.detail || isOrganisation(title)));
  let owner = first;
  for (const one of all) {
    one.isOwner = one === first || people.includes(one);
    if (one.isOwner) owner = one;
    else one.owner = owner;
  }
  return all;
}

/** How a heading may call somebody: "SĐT khách" is that of the "Khách thuê", and "SĐT công ty" that of the "Tên công ty". */
function callings(title: Title): string[] {
  const name = isOrganisation(title) ? title.said.replace(/^ten /, '') : title.further;
  return name ? [name, /^(?:khach|\S+ \S+)/.exec(name)?.[0] ?? name] : [];
}

/** Who looks after others: beside them, "SĐT NV" is theirs. */
const HANDLERS = /phu trach|sale|kinh doanh|ban hang|quan ly|tu van/;

/** "SĐT học sinh" is "SĐT" where that is asked of the pupils. In other details "HS" may be anything. */
function withoutPeople(title: Title, people: RegExp): Title {
  const { detail, text: heading, further } = title;
  const text = detail && detail !== NAME ? ` ${further}` : further;
  const own = people.exec(text)?.[0];
  if (!own || (!detail && !normalizeSearchText(heading).includes(own.trim()))) return title;
  return { ...title, further: text.replace(own, '').trim() };
}

/**
 * The closest heading wins, whichever column comes first, and of equal ones that in the first row. The last row says all
 * that stands above each column.
 */
export function closestHeadings(
  rows: readonly (readonly string[])[],
  columns: readonly Named[],
): Map<BatchColumn, Naming> {
  const titles = rows.map((own) => own.map(titlesOf));
  const [texts, whole] = [rows.at(-1)!, titles.at(-1)!];
  const people = whole.map((own) => own.filter(isName));
  const found = new Map<BatchColumn, Naming>();
  const taken = new Set<number>();

  function find(named: readonly Named[], measureOf: (one: Named) => Measure): void {
    const pairs = named.flatMap((one) => {
      const { column } = one;
      const distanceTo = measureOf(one);
      return titles.flatMap((headings, row) =>
        headings.flatMap((own, place) => {
          // "Số" below "CCCD" or above "Passport" is no number of a document.
          if (!own[0]?.said || (!column.field && row < rows.length - 1)) return [];
          const distance = distanceTo(column.field ? own : own.slice(0, 1), place);
          return Number.isFinite(distance) ? [{ column, distance, row, place }] : [];
        }),
      );
    });
    pairs.sort(
      (one, other) => one.distance - other.distance || one.row - other.row || one.place - other.place,
    );
    for (const { column, row, place } of pairs) {
      if (found.has(column) || taken.has(place)) continue;
      found.set(column, { row, place });
      taken.add(place);
    }
  }

  /**
   * Behind a name stand the details of whoever is called so. How much farther that makes a place from those of whoever stands
   * in the column `at`: right behind another name stands nothing of theirs.
   */
  function distanceFromName(at: number, headings: readonly Title[], place: number): number {
    const isReached = headings.some(isContact);
    const name = whole.findLastIndex(
      (own, index) => index <= place && (index === at || own.some((title) => isSomebody(title, isReached))),
    );
    if (name < 0 || texts[name] === texts[at]) return 0;
    const isNext = [...whole.slice(name + 1, place), headings].every((own) => own.some(isPersonal));
    return isNext ? Number.POSITIVE_INFINITY : FAR;
  }

  /** Where the owner of details stands, and what their headings may call them. */
  function ownerIn(owner: Named | undefined): { at: number; people: RegExp } {
    // Where the form names nobody, those are meant whom the list begins with.
    const subject = people.findIndex(({ length }) => length > 0);
    const at = owner ? (found.get(owner.column)?.place ?? -1) : subject;
    const called = [...(owner?.titles ?? []), ...(people[at] ?? [])].flatMap(callings);
    // "SĐT NV" stands beside "Họ và tên", unless the employees have a column of their own.
    const others = people.flat().flatMap(callings);
    const anybody = others.some((some) => HANDLERS.test(some)) ? SERVED : ANYBODY;
    const calls = called.length > 0 ? called : anybody.filter((some) => !others.includes(some));
    calls.sort((one, other) => other.length - one.length);
    return { at, people: new RegExp(` (?:cua )?(?:${calls.join('|')})(?= |$)`) };
  }

  find(
    columns.filter(({ isOwner }) => isOwner),
    ({ titles: names, isMain }) =>
      (headings) =>
        closest(names, headings, isMain),
  );
  const columnsOf = ({ detail }: Title) =>
    whole.filter((headings) => headings.some((heading) => heading.detail === detail)).length;
  const details = columns.filter(({ isOwner }) => !isOwner);
  const owners = new Map([...new Set(details.map(({ owner }) => owner))].map((one) => [one, ownerIn(one)]));
  find(details, ({ titles: names, owner }) => {
    const { at, people: own } = owners.get(owner)!;
    // Behind "Họ tên mẹ" a form may ask for the telephone of either parent, or of the child.
    const isEither =
      owner?.titles.some(({ further }) => COUPLE.test(further)) &&
      names.some((name) => isContact(name) && !name.further && columnsOf(name) > 1);
    if (isEither) return () => Number.POSITIVE_INFINITY;
    const asked = names.map((name) => withoutPeople(name, own));
    return (headings, place) => {
      const distance = closest(
        asked,
        headings.map((heading) => withoutPeople(heading, own)),
      );
      return Number.isFinite(distance) ? distance + distanceFromName(at, headings, place) : distance;
    };
  });
  return found;
}
