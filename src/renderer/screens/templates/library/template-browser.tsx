/*
 * Lets the user search, filter and view a list of templates. The filters are local state, and the
 * matches and the counts by type are worked out from them on every render, so the two can't drift
 * apart. The choice between table and cards is read from the stored settings and written back
 * there, while the filters start empty whenever this component is mounted.
 */
import { useState } from 'react';
import type { TemplateListItem } from '../../../../shared/records/templates';
import '../../../ui/controls.css';
import { useSettings } from '../../../client/use-settings';
import { uiTexts } from '../../../texts/ui-texts';
import { EmptyState } from '../../../ui/empty-state';
import { FilterSelect } from '../../../ui/filter-select';
import { Link } from '../../../ui/link';
import { SearchInput } from '../../../ui/search-input';
import { ClearFiltersButton } from '../../shared/clear-filters-button';
import { IconToggleGroup } from '../../shared/icon-toggle-group';
import { EMPTY_TEMPLATE_FILTERS, filterTemplates, type TemplateFilters, UNTYPED } from './template-filters';
import { type DocumentTypes, TemplateCardGrid, TemplateTable } from './template-list';

const texts = uiTexts.template;

const VIEWS = [
  ['table', texts.views.table],
  ['cards', texts.views.cards],
] as const;

interface TemplateBrowserProps {
  templates: readonly TemplateListItem[];
  types: DocumentTypes;
  /** The paths of the library, and of the page on which the types are kept. */
  base: string;
  settings: string;
}

export function TemplateBrowser({ templates, types, base, settings }: TemplateBrowserProps) {
  const { settings: stored, update } = useSettings();
  const [filters, setFilters] = useState<TemplateFilters>(EMPTY_TEMPLATE_FILTERS);
  // The templates handed in stay whole, so clearing the filters brings all of them back.
  const { items, countOf } = filterTemplates(templates, filters);
  // Makes the value and the change handler for one filter, to be spread into its control. With
  // 'typeId', for example, the select shows filters.typeId and a choice replaces that one key.
  const filter = (name: keyof TemplateFilters) => ({
    value: filters[name],
    onChange: (value: string) => setFilters({ ...filters, [name]: value }),
  });
  // The option for templates without a type comes last, after the real types.
  const typeOptions = [...types, { id: UNTYPED, name: texts.untyped }].map(
    ({ id, name }) => [id, texts.typeCount(name, countOf(id))] as const,
  );
  // Any stored value but 'cards' gives the table. The two are different components, so switching
  // mounts the list afresh and the table's sort order starts over.
  const List = stored.templateView === 'cards' ? TemplateCardGrid : TemplateTable;
  return (
    <>
      <div className="template-filters">
        <SearchInput label={texts.search} {...filter('search')} />
        <FilterSelect label={texts.anyType} options={typeOptions} {...filter('typeId')} />
        <FilterSelect label={texts.anyKind} options={Object.entries(texts.kinds)} {...filter('format')} />
        <FilterSelect label={texts.anyState} options={Object.entries(texts.states)} {...filter('state')} />
        <Link to={settings} className="link-button">
          {texts.manageTypes}
        </Link>
        <div className="template-filters__end">
          <span className="muted">{texts.count(items.length)}</span>
          <IconToggleGroup
            label={texts.view}
            items={VIEWS}
            value={stored.templateView}
            onChange={(templateView) => update({ templateView })}
          />
        </div>
      </div>
      {items.length > 0 ? (
        <List templates={items} types={types} base={base} />
      ) : (
        <EmptyState title={texts.noMatch}>
          <ClearFiltersButton onClear={() => setFilters(EMPTY_TEMPLATE_FILTERS)} />
        </EmptyState>
      )}
    </>
  );
}
