import './gate.css';
import { uiTexts } from '../../texts/ui-texts';
import { Button } from '../../ui/button';
import { Icon } from '../../ui/icon';
import { useCopy } from '../../ui/use-copy';

export function RecoveryKeyBox({ value }: { value: string }) {
  const { isCopied, copy } = useCopy(value);
  return (
    <div className="recovery-key-box">
      <p className="recovery-key-box__key">{value}</p>
      <Button variant="secondary" onClick={copy}>
        <Icon name={isCopied ? 'check' : 'copy'} />
        {isCopied ? uiTexts.common.copied : uiTexts.common.copy}
      </Button>
    </div>
  );
}
