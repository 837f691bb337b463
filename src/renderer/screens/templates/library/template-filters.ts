/*
 * Holds the rules by which the library's templates are filtered, sorted and given a state. These
 * are plain functions that leave the lists they get unchanged, so they can run on every render.
 * The state that the filter compares with is the one that the lists show.
 */
import { matchesSearch } from '@qor/core/text';
import type { TemplateListItem } from '../../../../shared/records/templates';

type Readiness = 'ready' | 'unfinished' | 'stopped';

/** The key of the templates without a document type. */
export const UNTYPED = 'untyped';

/** An empty text filters nothing. */
export const EMPTY_TEMPLATE_FILTERS = Object.freeze({ search: '', typeId: '', format: '', state: '' });
export type TemplateFilters = Record<keyof typeof EMPTY_TEMPLATE_FILTERS, string>;

/**
 * With numeric comparison a name ending in 2 comes before one ending in 10.
 */
const collator = new Intl.Collator('vi', { numeric: true });
const AFTER_EVERY_NAME = '\uffff';

const TEMPLATE_SORTS = {
  name: (one, other) => collator.compare(one.name, other.name),
  // Templates without a type come last when ascending, and so first when descending.
  type: (one, other) =>
    collator.compare(one.typeName ?? AFTER_EVERY_NAME, other.typeName ?? AFTER_EVERY_NAME),
  documents: (one, other) => one.documentCount - other.documentCount,
  updated: (one, other) => one.updatedAt - other.updatedAt,
} satisfies Record<string, (one: TemplateListItem, other: TemplateListItem) => number>;

export interface TemplateSort {
  key: keyof typeof TEMPLATE_SORTS;
  isAscending: boolean;
}

/**
 * Being inactive outweighs readiness: a template that is ready but not active counts as stopped.
 */
export function templateReadiness({ isActive, isReady }: TemplateListItem): Readiness {
  if (!isActive) return 'stopped';
  return isReady ? 'ready' : 'unfinished';
}

/** The counts by type follow every filter but that of the type, so that each tells what choosing it would show. */
export function filterTemplates(
  templates: readonly TemplateListItem[],
  { search, typeId, format, state }: TemplateFilters,
) {
  const passing = templates.filter(
    (template) =>
      matchesSearch(search, [template.name, template.typeName]) &&
      (!format || template.format === format) &&
      (!state || templateReadiness(template) === state),
  );
  // If five templates pass and two have no type, countOf('untyped') gives 2, whichever type is
  // chosen.
  const ofType = (key: string) => passing.filter((template) => (template.typeId ?? UNTYPED) === key);
  return { items: typeId ? ofType(typeId) : passing, countOf: (key: string) => ofType(key).length };
}

export function sortTemplates(templates: readonly TemplateListItem[], { key, isAscending }: TemplateSort) {
  const sorted = templates.toSorted(TEMPLATE_SORTS[key]);
  // Reversing in place touches the copy from toSorted alone. It also turns round templates that
  // compare as equal.
  return isAscending ? sorted : sorted.reverse();
}
