import type { BatchColumn } from './batch-rows';
import {
  fieldTitleOf,
  isCalled,
  isContact,
  isKnown,
  isPersonal,
  isSameDetail,
  isSpeaker,
  isWholeName,
  NAME,
  ROLES,
  roleOf,
  saySame,
  type Title,
  titleOf,
  withOwner,
} from './list-titles';

/**
 * Finds the column of a list that each of the batch means. Lists and forms may both name several people, each with details of
 * their own. A detail belongs to whom its heading names, or else to the last of these before it, and is taken only where it
 * is the same detail of the same person, and where only one column can be meant: somebody else's is worse than none.
 */

export interface ListColumn {
  /** Several where one heading stands over them. */
  places: readonly number[];
  /** The ways in which its headings can be read. */
  titles: readonly Title[];
  /** Whether it holds people: what stands behind is theirs. */
  isPeople: boolean;
}

/** The only one of the first kind of which there is any. */
function onlyOf<Item>(items: readonly Item[], ...kinds: ((item: Item) => boolean)[]): Item | undefined {
  const found = kinds.map((isOf) => items.filter(isOf)).find(({ length }) => length > 0) ?? [];
  return found.length === 1 ? found[0] : undefined;
}

/** What people, companies and others are called, of whom there are details. */
const namesOf = (titles: readonly Title[]) =>
  titles.map((title) => (title.detail === NAME ? title.whose : title.said)).filter(Boolean);

/** Whom a field of the form names. `isMain` says that the whole form is about them. */
function personFor(
  titles: readonly Title[],
  people: readonly ListColumn[],
  isMain: boolean,
): ListColumn | undefined {
  const names = namesOf(titles);
  const isAnybody = isMain && names.length === 0;
  const isPlain = ({ titles }: ListColumn) => titles.some(({ detail, whose }) => detail === NAME && !whose);
  return onlyOf(
    people,
    (column) => column.titles.some((title) => titles.some((own) => saySame(own, title))),
    (column) =>
      namesOf(column.titles).some((one) => names.some((name) => isCalled(name, one) || isCalled(one, name))),
    (column) => isMain && column.titles.some(isWholeName),
    (column) => isMain && isPlain(column),
    ...ROLES.map((_, role) => (column: ListColumn) => {
      const isIts = (name: string) => roleOf(name) === role;
      return isMain && (isAnybody || names.some(isIts)) && namesOf(column.titles).some(isIts);
    }),
    () => isAnybody,
  );
}

interface Field {
  column: BatchColumn;
  titles: readonly Title[];
}

/** The column for each of the batch that the list has. */
export function columnsFor(
  batch: readonly BatchColumn[],
  columns: readonly ListColumn[],
): Map<BatchColumn, ListColumn> {
  const all = batch.map(
    (column): Field => ({ column, titles: column.names.map(column.field ? fieldTitleOf : titleOf) }),
  );
  const fields = all.filter(({ column }) => column.field);
  const people = columns.filter(({ isPeople }) => isPeople);
  const isPerson = ({ titles }: Field) =>
    titles.some(
      (own) =>
        own.detail === NAME || people.some((column) => column.titles.some((title) => saySame(own, title))),
    );
  const named = fields.filter(isPerson);
  // "Đại lý" and "Nghệ sĩ" have details, too.
  const persons =
    named.length > 0
      ? named
      : fields
          .slice(0, 1)
          .filter(({ titles }) => titles.every((title) => !isKnown(title) || title.detail === 'company'));
  const main =
    persons.find(({ titles }) => titles.some((title) => title.detail === NAME && !title.whose)) ??
    persons.find(({ titles }) => namesOf(titles).some((name) => roleOf(name) >= 0)) ??
    persons[0];

  const found = new Map<Field | undefined, ListColumn>();
  for (const person of [...persons.filter((one) => one !== main), main]) {
    const taken = [...found.values()];
    const free = people.filter((column) => !taken.includes(column));
    const column =
      named.length > 0 || !person
        ? personFor(person?.titles ?? [], free, person === main)
        : onlyOf(columns, ({ titles }) =>
            titles.some((title) => person.titles.some((own) => saySame(own, title))),
          );
    if (column) found.set(person, column);
  }

  const owners = columns.filter((column) => column.isPeople || [...found.values()].includes(column));
  const callings = new Map(
    owners.map((owner) => {
      const asked = [...found].flatMap(([field, column]) => (column === owner ? (field?.titles ?? []) : []));
      return [owner, namesOf([...owner.titles, ...asked])];
    }),
  );
  const names = [...callings.values()].flat();
  const ownerNamed = (whose: string) =>
    onlyOf(
      owners,
      (owner) => callings.get(owner)!.includes(whose),
      (owner) => callings.get(owner)!.some((name) => isCalled(whose, name)),
      (owner) =>
        callings.get(owner)!.length === 0 &&
        roleOf(whose) >= 0 &&
        (owners.length === 1 || roleOf(whose) === 0),
    ) ?? whose;
  /** `before` is whose they are if they name nobody. */
  const ownedBy = (titles: readonly Title[], before: ListColumn | string | undefined) =>
    titles.map((own) => {
      const title = withOwner(own, names);
      return { ...title, owner: title.whose ? ownerNamed(title.whose) : before };
    });
  type Owned = ReturnType<typeof ownedBy>[number];

  const listed = columns.map((column) => {
    const before = owners.findLast(({ places }) => places[0]! <= column.places[0]!) ?? owners[0];
    return { column, titles: ownedBy(column.titles, before) };
  });

  const isTheirs = (own: Owned, title: Owned) => own.owner === title.owner;
  const isOfAll = (own: Owned, title: Owned) =>
    !own.whose &&
    !title.whose &&
    (!isPersonal(title) ||
      (isContact(title) && typeof title.owner === 'object' && callings.get(title.owner)!.some(isSpeaker)));

  const claims = all.flatMap((field, index) => {
    if (persons.includes(field)) {
      const column = found.get(field);
      return column ? [{ field, column }] : [];
    }
    const person = persons.findLast((one) => all.indexOf(one) < index) ?? persons[0];
    const asked = ownedBy(
      field.titles,
      found.get(person) ?? (person && owners.length > 0 ? 'nobody' : undefined),
    );
    const are =
      (...tests: ((own: Owned, title: Owned) => boolean)[]) =>
      ({ titles }: { titles: readonly Owned[] }) =>
        (field.column.field ? titles : titles.slice(0, 1)).some((title) =>
          asked.some((own) => isSameDetail(own, title) && tests.every((test) => test(own, title))),
        );
    const kinds = [
      (own: Owned, title: Owned) => saySame(own, title) && title.isUsual,
      saySame,
      (own: Owned, title: Owned) => !own.which && title.isUsual,
      (own: Owned, title: Owned) => !own.which || !(title.which || title.isUsual),
    ];
    const column = onlyOf(
      listed,
      ...kinds.map((kind) => are(isTheirs, kind)),
      ...kinds.map((kind) => are(isOfAll, kind)),
    )?.column;
    return column ? [{ field, column }] : [];
  });
  // A column is only for one of the batch.
  const sure = claims.filter(({ field, column }) => {
    const others = claims.filter((claim) => claim.column === column);
    return (
      onlyOf(
        others,
        (claim) => claim.field.titles.some((own) => column.titles.some((title) => saySame(own, title))),
        () => true,
      )?.field === field
    );
  });
  return new Map(sure.map(({ field, column }) => [field.column, column]));
}
