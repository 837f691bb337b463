import type { BatchColumn } from './batch-rows';
import {
  areAlike,
  fieldTitlesOf,
  isCalled,
  isContact,
  isEmployee,
  isKnown,
  isName,
  isOfLetter,
  isOfPupils,
  isPersonal,
  isSameDetail,
  isServed,
  isSpeaker,
  isStandIn,
  isWholeName,
  isWriter,
  NEARLY,
  ROLES,
  roleOf,
  saySame,
  type Title,
  titleOf,
} from './list-titles';

/**
 * Finds the column of a list that each of the batch means. Lists and forms may both name several people, each with details of
 * their own, and are read alike:
 *
 * 1. A title says a detail, and may say whose it is: "SĐT khách".
 * 2. Else the detail belongs to whoever stands last before it.
 * 3. Those whom the form names are sought first. "Họ và tên" is called so in the list, too, or means those whom the others
 *    serve, or whoever stands first.
 * 4. A column is taken where detail and owner are the same, and only one can be meant.
 * 5. What everybody has once, such as a telephone, is taken from others only where it is called like the place, and the user
 *    is asked to look at it. An amount or a note is about the whole record.
 * 6. Else it may be called nearly so, which needs a look, too.
 */

/** Why a column may not be the one that is meant: it may be about somebody else, or is only called nearly so. */
export type Doubt = 'owner' | 'name';

export interface ListColumn {
  /** Several where one heading stands over them. */
  places: readonly number[];
  /** The ways in which its headings can be read. Those of people are names, whatever they say. */
  titles: readonly Title[];
  /** It only says how to address whoever stands beside it: "Bà". */
  isAddress?: boolean;
  doubt?: Doubt | undefined;
}

const holdsPeople = ({ titles }: ListColumn) => titles.some(isName);

/** Whose a detail is: those of a column, or somebody who has none and is only named. */
type Owner = ListColumn | string | undefined;
interface Owned extends Title {
  owner: Owner;
}

/** The only one of the first kind of which there is any. */
function onlyOf<Item>(items: readonly Item[], kinds: readonly ((item: Item) => boolean)[]): Item | undefined {
  const found = kinds.map((isOf) => items.filter(isOf)).find(({ length }) => length > 0) ?? [];
  return found.length === 1 ? found[0] : undefined;
}

/** How a field, which may have several names, and the heading of a column are compared. */
type Comparison<Named> = (own: Named, title: Named) => boolean;
const isTitled =
  <Named>(names: readonly Named[]) =>
  (areLike: Comparison<Named>) =>
  ({ titles }: { titles: readonly Named[] }) =>
    titles.some((title) => names.some((own) => areLike(own, title)));

type Names = readonly Title[];

interface People {
  people: ReadonlyMap<Names, ListColumn | undefined>;
  unsure?: ListColumn | undefined;
}

/**
 * The fields that name somebody, each with the column of the list that does, and whom the form may be about if nothing tells. A
 * form that names nobody is about anybody.
 */
function peopleOf(fields: readonly Names[], columns: readonly ListColumn[]): People {
  // "Ông/Bà" asks for a name, unless another field asks for that beside it: then "Bà" is enough.
  const owns = fields.flatMap(([own]) => own ?? []);
  const beside = columns.find((one, index) => holdsPeople(one) && columns[index - 1]?.isAddress);
  const isAsked =
    !beside ||
    isTitled(owns)(saySame)(beside) ||
    owns.some((own) => isWholeName(own) || roleOf(own.whose) >= 0 || own.said === 'nguoi nhan');
  const named = fields.filter((names) => {
    const called = columns.filter((one) => (isAsked || !one.isAddress) && isTitled(names)(saySame)(one));
    return called.length > 0
      ? called.some(holdsPeople)
      : names.some((title) => isName(title) || isWriter(title));
  });
  const [first = []] = fields;
  const thing = columns.find(isTitled(first)(saySame));
  const people = new Map<Names, ListColumn | undefined>();
  // "Đại lý" and "Nghệ sĩ" have details, too.
  if (named.length === 0 && thing && !first.some(isPersonal)) return { people: people.set(first, thing) };

  const persons = named.length > 0 ? named : [[titleOf('Họ và tên')]];
  // "Kính gửi" is an office where somebody writes to it or is sent there, but mostly a customer where those are listed.
  const isBehindOffice = (names: Names) =>
    fields[fields.indexOf(names) - 1]?.some(({ said }) => said === 'kinh gui') &&
    names.some((title) => isName(title) && !title.whose);
  const areServed = columns.some(({ titles }) => titles.some(({ said }) => /^khach(?: hang)?$/.test(said)));
  const writer = areServed ? undefined : named.find((names) => names.some(isWriter) || isBehindOffice(names));
  const main =
    persons.find(([own]) => own && isWholeName(own)) ??
    persons.find((names) => names.some(({ whose }) => roleOf(whose) >= 0)) ??
    writer ??
    persons[0]!;
  const others = () => columns.filter((one) => holdsPeople(one) && ![...people.values()].includes(one));
  const kinds: Comparison<Title>[] = [saySame, (own, { whose }) => isCalled(own.whose, whose)];
  const seek = (names: Names, possible = others()) =>
    people.set(names, onlyOf(possible, kinds.map(isTitled(names)))).get(names);
  for (const names of persons.filter((one) => one !== main)) seek(names);
  const standsIn = (one: ListColumn) => one.titles.some(isStandIn) && !isTitled(main)(saySame)(one);
  const usual = others().filter((one) => !standsIn(one));
  // Those whom the whole form is about may be called otherwise in the list.
  kinds.push((_, { whose }) => !whose);
  for (const role of ROLES.keys())
    kinds.push((own, { whose }) => (!own.whose || roleOf(own.whose) === role) && roleOf(whose) === role);
  const addressed = seek(main, usual) ?? seek(main);
  if (addressed && !isTitled(main)(saySame)(addressed)) {
    // "Kính gửi" may be any of several, or the parents of a pupil, who also write about him.
    const areOfPupils = columns.some(({ titles }) => titles.some(isOfPupils));
    const mayBeParent = main.some((title) => isOfLetter(title) || isWriter(title))
      ? areOfPupils
      : writer && writer !== main && main.some(isOfPupils) && !areOfPupils;
    const mayBeOther = isName(main[0]!) ? standsIn(addressed) : others().length > 0;
    if (mayBeOther || mayBeParent) return { people, unsure: addressed };
  }
  const [foremost, ...further] = others();
  const isAnybody = main.some(({ whose }) => !whose);
  if (people.get(main) || !foremost || (further.length > 0 && !isAnybody)) return { people };
  people.set(main, foremost);
  // Whoever stands behind other things may only collect the money.
  const isSure = isAnybody && further.length === 0 && columns.indexOf(foremost) < 2;
  return { people, unsure: isSure ? undefined : foremost };
}

/** Tells whose details are: of `people`, and of whoever else has a column. */
function ownersIn(columns: readonly ListColumn[], people: ReadonlyMap<Names, ListColumn | undefined>) {
  const owners = columns.filter((column) => holdsPeople(column) || [...people.values()].includes(column));
  /** What the list and the form call each of them. */
  const callings = owners.map((owner) => {
    const names = [...people].flatMap(([own, column]) => (column === owner ? own : []));
    const titles = [...owner.titles, ...names];
    return titles.map((title) => (isName(title) ? title.whose : title.said)).filter(Boolean);
  });
  const callingsOf = (owner: Owner) => callings[owners.indexOf(owner as ListColumn)] ?? [];
  const ownerNamed = (whose: string): Owner =>
    onlyOf(owners, [
      (owner) => callingsOf(owner).some((name) => isCalled(whose, name)),
      // "SĐT HS" stands beside "Họ và tên", and "SĐT NV" where nobody else may be an employee.
      (owner) => !callingsOf(owner).length && (isServed(whose) || (owners.length === 1 && isEmployee(whose))),
    ]) ?? whose;
  const ownedBy = (titles: Names, before: Owner): Owned[] =>
    titles.map((title) => ({ ...title, owner: title.whose ? ownerNamed(title.whose) : before }));
  return { owners, callingsOf, ownedBy };
}

/** What the batch asks for. "Phòng" is a workplace, but a room where the list has "Phòng thi" and nobody's post is asked for. */
function askedOf(batch: readonly BatchColumn[], columns: readonly ListColumn[]): Names[] {
  const asked = batch.map(({ names, field }): Names => names.flatMap(field ? fieldTitlesOf : titleOf));
  const titles = columns.flatMap((column) => column.titles);
  const rooms = titles.filter(({ said }) => /^(?:so phong$|phong (?!cu$))/.test(said));
  const isOfStaff = asked.flat().some(({ detail }) => detail === 'post');
  if (rooms.length === 0 || rooms.some(isKnown) || isOfStaff) return asked;
  const read = (title: Title) => (title.said === 'phong' ? { ...title, detail: title.said } : title);
  return asked.map((names) => names.map(read));
}

/** The column for each of the batch that the list has. */
export function columnsFor(batch: readonly BatchColumn[], columns: readonly ListColumn[]) {
  const asked = askedOf(batch, columns);
  const { people, unsure } = peopleOf(
    asked.filter((_, index) => batch[index]!.field),
    columns,
  );
  const { owners, callingsOf, ownedBy } = ownersIn(columns, people);
  const listed = columns.map((column) => {
    const before = owners.findLast(({ places }) => places[0]! <= column.places[0]!) ?? owners[0];
    return { ...column, titles: ownedBy(column.titles, before) };
  });

  const isTheirs: Comparison<Owned> = (own, title) => own.owner === title.owner;
  /** What is about the whole record, and how pupils and customers are reached who have no telephone of their own. */
  const isOfAll: Comparison<Owned> = (own, title) =>
    !own.whose &&
    !title.whose &&
    (!isPersonal(title) || (isContact(title) && callingsOf(title.owner).some(isSpeaker)));
  const likenesses: Comparison<Owned>[] = [
    saySame,
    (own, title) => own.kind !== 'special' && title.kind === 'usual',
    // "Vị trí ứng tuyển" is the "Vị trí", but not the "Chức vụ".
    (own, title) => own.kind !== 'special' || title.kind === 'other',
  ];
  const kinds = [isTheirs, isOfAll].flatMap((isOwn) =>
    likenesses.map((areLike): Comparison<Owned> => {
      return (own, title) => isSameDetail(own, title) && isOwn(own, title) && areLike(own, title);
    }),
  );

  const found = asked.map((names, index): ListColumn | undefined => {
    const person = people.get(names);
    if (people.has(names)) return person && { ...person, doubt: person === unsure ? 'owner' : undefined };
    // Behind several people in a row it may be of any of them.
    const last = asked.findLastIndex((one, at) => at < index && people.has(one));
    const start = asked.findLastIndex((one, at) => at < last && !people.has(one)) + 1;
    const before = last < 0 ? [...people.keys()].slice(0, 1) : asked.slice(start, last + 1);
    const own = before.flatMap((person) => ownedBy(names, people.get(person)));
    // "Số" below "CCCD" is no number of a document.
    const possible = batch[index]!.field
      ? listed
      : listed.map((column) => ({ ...column, titles: column.titles.slice(0, 1) }));
    const same = onlyOf(possible, kinds.map(isTitled(own)));
    if (same) return same;
    const isCalledSo = isTitled(names)((own, title) => areAlike(own, title) && own.whose === title.whose);
    // Between somebody else and those whom the form is about it is surely the other's.
    const main = people.get(asked[last]!)?.places[0] ?? 0;
    const called = possible.find((column) => column.places[0]! > main && isCalledSo(column));
    if (called) return { ...called, doubt: 'owner' };
    const near = batch[index]!.field && onlyOf(possible, NEARLY.map(isTitled(names)));
    return near && { ...near, doubt: 'name' };
  });
  return new Map(
    batch.flatMap((column, index): [BatchColumn, ListColumn][] => {
      const own = found[index];
      // Where two would take a column, it goes to the one that is called so, or surely means it.
      const rivals = asked.filter((_, at) => own && found[at]?.places === own.places);
      const isCalledSo = (names: Names) => isTitled(names)(areAlike)({ titles: own!.titles.slice(0, 1) });
      const isSure = (names: Names) => !found[asked.indexOf(names)]?.doubt;
      return own && onlyOf(rivals, [isCalledSo, isSure, () => true]) === asked[index] ? [[column, own]] : [];
    }),
  );
}
