/*
 * Copies a value on a click. `isCopied` switches icon and label together, so the answer can be
 * both seen and read out.
 */
import { uiTexts } from '../texts/ui-texts';
import { IconButton } from './icon-button';
import { useCopy } from './use-copy';

/** `label` names the value: "Email" gives "Sao chép email". */
export function CopyValueButton({ value, label }: { value: string; label: string }) {
  const { isCopied, copy } = useCopy(value);
  return (
    <IconButton
      icon={isCopied ? 'check' : 'copy'}
      label={isCopied ? uiTexts.common.copied : uiTexts.about.copyValue(label)}
      onClick={copy}
    />
  );
}
