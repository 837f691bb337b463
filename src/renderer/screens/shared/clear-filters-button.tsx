import { uiTexts } from '../../texts/ui-texts';
import { Button, type ButtonVariant } from '../../ui/button';

interface ClearFiltersButtonProps {
  variant?: ButtonVariant;
  className?: string;
  onClear(): void;
}

/** Goes with the filters that it clears, and would take the focus to the top of the page: the first of them gets it. */
export function ClearFiltersButton({ variant = 'secondary', className, onClear }: ClearFiltersButtonProps) {
  function clear(): void {
    document.querySelector<HTMLElement>('input[type="search"]')?.focus();
    onClear();
  }
  return (
    <Button {...{ variant, className }} onClick={clear}>
      {uiTexts.task.clearFilters}
    </Button>
  );
}
