import { isCounterHeading } from '@qor/core/report-suggestions';
import { headerColumns } from '@qor/core/template-forms';
import type { BatchColumn } from './batch-rows';
import {
  areSamePeople,
  areShorter,
  CONTACTS,
  coreOf,
  distanceOf,
  FIRST_CONTACT,
  fieldTitleOf,
  isAnybody,
  isPersonal,
  isPlain,
  isRole,
  isSomebody,
  NAME,
  type Title,
  titleOf,
  titlesOf,
} from './list-titles';

/**
 * Finds the column of a list that each of the batch means. Lists and forms may both name several people: a detail is that of
 * whom the form names before it, and somebody else's is worse than none.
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

type Words = readonly string[];
/** How far the headings of a place are from a column, or infinitely. */
type Measure = (headings: readonly Title[], row: number, place: number) => number;

/** More than between any two headings. */
const FAR = 10;

const peopleIn = (titles: readonly Title[]): Words[] =>
  titles.filter(({ usual }) => usual === NAME).map(({ further }) => further);

export function namesOf(columns: readonly BatchColumn[]): Named[] {
  const all = columns.map((column): Named => {
    const titles = column.names.map(column.field ? fieldTitleOf : titleOf);
    // {{Họ tên nhân viên}} is asked as "Họ và tên", too.
    const ofSome = titles.filter(({ usual, further }) => usual === NAME && further.length > 0);
    return { column, titles: ofSome.length > 0 ? ofSome : titles };
  });
  const asked = all.filter(({ column }) => column.field);
  const people = asked.filter(({ titles }) => peopleIn(titles).length > 0);
  const main =
    people.find(({ titles }) => peopleIn(titles).some(({ length }) => length === 0)) ??
    people.find(({ titles }) => peopleIn(titles).some(isRole));
  if (main) main.isMain = true;
  // "Đại lý" and "Nghệ sĩ" have details, too.
  let [owner = asked.find(({ titles }) => titles.every(({ usual }) => usual < 0))] = people;
  if (owner) owner.isOwner = true;
  for (const one of all) {
    one.isOwner ||= people.includes(one);
    if (one.isOwner) owner = one;
    else one.owner = owner;
  }
  return all;
}

/** "SĐT học sinh" is "SĐT" where that is asked of the pupils, but "SĐT nhân viên bán hàng" isn't of all employees. */
function withoutOwner(title: Title, isOwner: (people: Words) => boolean): Title {
  const { words, further, usual } = title;
  const known = usual < 0 ? 1 : Math.max(1, words.length - further.length);
  for (let start = known; start < words.length; start += 1) {
    for (let end = words.length; end > start; end -= 1) {
      if (!isOwner(words.slice(start, end))) continue;
      const others = [...words.slice(known, start), ...words.slice(end)].filter((word) => word !== 'cua');
      const own = [...words.slice(0, known), ...others];
      return { ...title, words: own, core: coreOf(own), further: others };
    }
  }
  return title;
}

/** Of the names that may be meant. */
function closest(
  names: readonly Title[],
  headings: readonly Title[],
  isMeant: (name: Title) => boolean,
  isMain = false,
) {
  let least = Number.POSITIVE_INFINITY;
  for (const name of names) {
    for (const heading of headings) {
      const distance = distanceOf(name, heading, isMain);
      if (distance < least && isMeant(name)) least = distance;
    }
  }
  return least;
}

/**
 * The closest heading wins, whichever column comes first, and of equal ones that in the first row. The last row says all
 * that stands above each column. `wholes` are the texts above each column, read down and up: whose telephone it is may also
 * stand in another row.
 */
export function closestHeadings(
  rows: readonly (readonly string[])[],
  columns: readonly Named[],
  wholes: readonly (readonly string[])[] = rows,
): Map<BatchColumn, Naming> {
  const titles = rows.map((own) => own.map((text) => (text ? titlesOf(text) : [])));
  const [texts = []] = wholes;
  const said =
    wholes === rows
      ? titles[0]!
      : texts.map((_, place) => wholes.flatMap((own) => titlesOf(own[place] ?? '')));
  const people = said.map(peopleIn);
  const found = new Map<BatchColumn, Naming>();
  const taken = new Set<number>();
  const reading = new Map<Named | undefined, ReturnType<typeof readFor>>();

  function find(named: readonly Named[], measureOf: (one: Named) => Measure): void {
    const pairs = named.flatMap((one) => {
      const { column } = one;
      const distanceAt = measureOf(one);
      return titles.flatMap((headings, row) =>
        headings.flatMap((own, place) => {
          // "Số" below "CCCD" or above "Passport" is no number of a document.
          if (!own[0]?.letters || (!column.field && row < rows.length - 1)) return [];
          const distance = distanceAt(column.field ? own : own.slice(0, 1), row, place);
          const isExact = distance === 1 && headerColumns([rows[row]![place]!], [column.header]).size > 0;
          return Number.isFinite(distance) ? [{ column, distance: isExact ? 0 : distance, row, place }] : [];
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

  /** Behind a name stand the details of whoever is called so. `at` is the place of the name that is meant. */
  function distanceFromName(at: number, headings: readonly Title[], place: number): number {
    const isContact = headings.some(({ usual }) => CONTACTS.includes(usual));
    const isName = (own: readonly Title[]) => own.some((title) => isSomebody(title, isContact));
    const name = said.findLastIndex((own, index) => index <= place && isName(own));
    if (name < 0 || texts[name] === texts[at] || (name <= at && at <= place)) return place < at ? 0.5 : 0;
    const isNext = said.slice(name + 1, place).every((own) => own.some(isPersonal));
    return headings.some(isPersonal) && (isNext || place < at) ? Number.POSITIVE_INFINITY : FAR;
  }

  /** Reads the headings as those of whoever the form names: `at` is the place of the name, if the list has it. */
  function readFor(owner: Named | undefined) {
    // Where the form names nobody, those are meant whom the list begins with.
    const subject = texts.findIndex((text) => text.trim() && !isCounterHeading(text));
    const at = owner ? found.get(owner.column)?.place : subject;
    const asked = (owner?.titles ?? []).map(({ usual, further, words }) =>
      usual === NAME ? further : words,
    );
    const owners = [...asked, ...(people[at ?? -1] ?? [])];
    // "SĐT NV" stands beside "Họ và tên", unless the employees have a column of their own.
    const named = people[at ?? -1]?.length ? people[at!]! : people.flat();
    const isOpen = named.some(({ length }) => length === 0);
    const others = people.flat().filter((some) => !owners.some((own) => areSamePeople(own, some)));
    const isOwner = (some: Words) =>
      ((isOpen && isAnybody(some)) ||
        owners.some((own) => areSamePeople(own, some) || areShorter(some, own))) &&
      !others.some((other) => areSamePeople(other, some));
    const read = (own: readonly Title[]) => own.map((title) => withoutOwner(title, isOwner));
    const plain = titles.map((headings) => headings.map(read));
    return { at, read, titles: plain, said: said === titles[0] ? plain[0]! : said.map(read) };
  }

  function measureDetail({ titles: names, owner }: Named): Measure {
    const own = reading.get(owner) ?? readFor(owner);
    reading.set(owner, own);
    const all = [...names, ...own.read(names)];
    return (headings, row, place) => {
      const plain = own.titles[row]![place]!.slice(0, headings.length);
      const isOwn = ({ usual, further }: Title) =>
        usual < 0 ||
        further.length > 0 ||
        (usual < FIRST_CONTACT ? plain : own.said[place]!).some(
          (title) => title.usual === usual && isPlain(title),
        );
      const distance = Math.min(closest(all, headings, isOwn), closest(all, plain, isOwn));
      const isSaid = plain.some((heading, index) => heading !== headings[index]);
      const isSure = own.at === undefined || isSaid || !Number.isFinite(distance);
      return isSure ? distance : distance + distanceFromName(own.at!, headings, place);
    };
  }

  const measureOwner =
    ({ titles: names, isMain }: Named): Measure =>
    (headings) =>
      closest(names, headings, () => true, isMain);
  find(
    columns.filter(({ isOwner }) => isOwner),
    measureOwner,
  );
  find(
    columns.filter(({ isOwner }) => !isOwner),
    measureDetail,
  );
  return found;
}
