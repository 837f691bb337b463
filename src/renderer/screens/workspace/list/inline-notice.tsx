import '../../../ui/controls.css';
import './inline-notice.css';

interface InlineNoticeProps {
  text: string;
  action: string;
  onClick(): void;
}

/** Tells of tasks that aren't shown, and shows them. */
export function InlineNotice({ text, action, onClick }: InlineNoticeProps) {
  return (
    <p className="inline-notice">
      {text}{' '}
      <button type="button" className="link-button" onClick={onClick}>
        {action}
      </button>
    </p>
  );
}
