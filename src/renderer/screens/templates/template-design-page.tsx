import { NothingHere } from '../../shell/nothing-here';

export function TemplateDesignPage() {
  return <NothingHere />;
}
