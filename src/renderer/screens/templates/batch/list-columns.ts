import type { BatchColumn } from './batch-rows';
import {
  fieldTitleOf,
  isCalled,
  isContact,
  isKnown,
  isName,
  isPersonal,
  isSameDetail,
  isSpeaker,
  isWholeName,
  ROLES,
  roleOf,
  saySame,
  type Title,
  titleOf,
  withOwner,
} from './list-titles';

/**
 * Finds the column of a list that each of the batch means. Lists and forms may both name several people, each with details of
 * their own. A detail belongs to whom its heading names, or else to the last of these before it. It is taken where it is the
 * same detail of the same person, and where only one column can be meant: somebody else's is worse than none.
 */

export interface ListColumn {
  /** Several where one heading stands over them. */
  places: readonly number[];
  /** The ways in which its headings can be read. */
  titles: readonly Title[];
  /** Whether it holds people: what stands behind is theirs. */
  isPeople: boolean;
}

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

type Comparison<T> = (own: T, title: T) => boolean;
const titled =
  <T extends Title>(names: readonly T[]) =>
  (areAlike: Comparison<T>) =>
  ({ titles }: { titles: readonly T[] }) =>
    titles.some((title) => names.some((own) => areAlike(own, title)));

/** Whom a field of the form names. `isMain` says that the whole form is about them. */
function personFor(names: readonly Title[], columns: readonly ListColumn[], isMain: boolean) {
  const isNamed: Comparison<Title> = (own, { whose }) =>
    own.whose !== '' && whose !== '' && (isCalled(own.whose, whose) || isCalled(whose, own.whose));
  const ofRoles = ROLES.map((_, role): Comparison<Title> => {
    return (own, { whose }) => (!own.whose || roleOf(own.whose) === role) && roleOf(whose) === role;
  });
  const others: Comparison<Title>[] = [
    (_, title) => isWholeName(title),
    (_, { whose }) => !whose,
    ...ofRoles,
    ({ whose }) => !whose,
  ];
  return onlyOf(columns, [saySame, isNamed, ...(isMain ? others : [])].map(titled(names)));
}

/** The column for each of the batch that the list has. */
export function columnsFor(batch: readonly BatchColumn[], columns: readonly ListColumn[]) {
  const all: (readonly Title[])[] = batch.map(({ names, field }) =>
    names.map(field ? fieldTitleOf : titleOf),
  );
  const people = columns.filter(({ isPeople }) => isPeople);
  const areSame = (names: readonly Title[]) => titled(names)(saySame);
  const named = all.filter(
    (names, index) => batch[index]!.field && (names.some(isName) || people.some(areSame(names))),
  );
  // "Đại lý" and "Nghệ sĩ" have details, too.
  const subject = all[batch.findIndex(({ field }) => field)] ?? [];
  const isSubject = subject.every((title) => !isKnown(title) || title.detail === 'company');
  const things = columns.filter(areSame(subject));
  const persons =
    named.length > 0 ? named : isSubject && things.length > 0 ? [subject] : [[titleOf('Họ và tên')]];
  const main =
    persons.find((names) => names.some(isWholeName)) ??
    persons.find((names) => names.some(({ whose }) => roleOf(whose) >= 0)) ??
    persons[0]!;

  const found = new Map<readonly Title[], ListColumn>();
  for (const person of [...persons.filter((one) => one !== main), main]) {
    const taken = [...found.values()];
    const free = (named.length === 0 && person === subject ? things : people).filter(
      (column) => !taken.includes(column),
    );
    const column = personFor(person, free, person === main);
    if (column) found.set(person, column);
  }

  const owners = columns.filter((column) => column.isPeople || [...found.values()].includes(column));
  const callings = new Map(
    owners.map((owner) => {
      const asked = persons.filter((person) => found.get(person) === owner).flat();
      const names = [...owner.titles, ...asked].map((title) => (isName(title) ? title.whose : title.said));
      return [owner, names.filter(Boolean)];
    }),
  );
  const namesOf = (owner: Owner) => (typeof owner === 'object' ? callings.get(owner)! : []);
  const ownerNamed = (whose: string): Owner =>
    onlyOf(owners, [
      (owner) => namesOf(owner).includes(whose),
      (owner) => namesOf(owner).some((name) => isCalled(whose, name)),
      // "SĐT HS" stands beside "Họ và tên", and "SĐT NV" where nobody else may be an employee.
      (owner) =>
        namesOf(owner).length === 0 && roleOf(whose) >= 0 && (owners.length === 1 || roleOf(whose) === 0),
    ]) ?? whose;
  const names = [...callings.values()].flat();
  const ownedBy =
    (before: Owner) =>
    (own: Title): Owned => {
      const title = withOwner(own, names);
      return { ...title, owner: title.whose ? ownerNamed(title.whose) : before };
    };
  const listed = columns.map((column) => {
    const before = owners.findLast(({ places }) => places[0]! <= column.places[0]!) ?? owners[0];
    return { ...column, titles: column.titles.map(ownedBy(before)) };
  });

  /** What is about the whole record, and how pupils and customers are reached who have no telephone of their own. */
  const isOfAll: Comparison<Owned> = (own, title) =>
    !own.whose &&
    !title.whose &&
    (!isPersonal(title) || (isContact(title) && namesOf(title.owner).some(isSpeaker)));
  const isTheirs: Comparison<Owned> = (own, title) => own.owner === title.owner;
  const kinds = [isTheirs, isOfAll].flatMap((isOf) =>
    [
      (own: Owned, title: Owned) => title.isUsual && saySame(own, title),
      saySame,
      (own: Owned, title: Owned) => !own.which && title.isUsual,
      (own: Owned, title: Owned) => !own.which || !(title.which || title.isUsual),
    ].map(
      (isLike): Comparison<Owned> =>
        (own, title) =>
          isSameDetail(own, title) && isOf(own, title) && isLike(own, title),
    ),
  );

  function columnFor(asked: readonly Title[], index: number) {
    if (persons.includes(asked)) return found.get(asked);
    // Behind several people in a row it may be of any of them.
    const last = all.findLastIndex((one, at) => at < index && persons.includes(one));
    const start = all.findLastIndex((one, at) => at < last && !persons.includes(one)) + 1;
    const before = last < 0 ? persons.slice(0, 1) : all.slice(start, last + 1);
    const own = before.flatMap((person) =>
      asked.map(ownedBy(found.get(person) ?? (owners.length > 0 ? 'nobody' : undefined))),
    );
    // "Số" below "CCCD" is no number of a document.
    const whole = batch[index]!.field
      ? listed
      : listed.map((column) => ({ ...column, titles: column.titles.slice(0, 1) }));
    return onlyOf(whole, kinds.map(titled(own)));
  }

  const claims = all.map(columnFor);
  const isFirst = (names: readonly Title[], index: number) => {
    const place = claims[index]?.places[0];
    const rivals = all.filter((_, at) => claims[at]?.places[0] === place);
    return onlyOf(rivals, [(one) => areSame(one)(claims[index]!), () => true]) === names;
  };
  return new Map(
    batch.flatMap((column, index) =>
      claims[index] && isFirst(all[index]!, index) ? [[column, claims[index]]] : [],
    ),
  );
}
