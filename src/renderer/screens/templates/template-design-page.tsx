/*
 * The design route shows the general NothingHere view and loads nothing.
 */
import { NothingHere } from '../../ui/nothing-here';

export function TemplateDesignPage() {
  return <NothingHere />;
}
