import { extensionOf } from '@qor/core/file-names';
import './lists.css';
import { uiTexts } from '../../texts/ui-texts';
import { classes } from '../../ui/classes';
import { Icon } from '../../ui/icon';

// The colours by which people know these files, and so the same in both themes.
const WORD = { mark: 'W', color: '#2b5ea7', name: 'Word' };
const EXCEL = { mark: 'X', color: '#1d7145', name: 'Excel' };
const POWERPOINT = { mark: 'P', color: '#b7472a', name: 'PowerPoint' };

const FILE_KIND_BADGES: Readonly<Record<string, typeof WORD>> = Object.freeze({
  '.doc': WORD,
  '.docx': WORD,
  '.xls': EXCEL,
  '.xlsx': EXCEL,
  '.ppt': POWERPOINT,
  '.pptx': POWERPOINT,
  '.pdf': { mark: 'PDF', color: '#a1271f', name: 'PDF' },
});

/** Tells the kind of a file by its extension; without a name it stands for "no file". */
export function FileKindBadge({
  fileName,
  isSmall = false,
}: {
  fileName?: string | null;
  isSmall?: boolean;
}) {
  const extension = extensionOf(fileName ?? '').toLowerCase();
  const kind = FILE_KIND_BADGES[extension];
  const look = classes('file-kind-badge', isSmall && 'file-kind-badge--small');
  if (!kind) {
    return (
      <span className={look} title={extension.slice(1).toUpperCase() || uiTexts.document.noFile}>
        <Icon name={extension ? 'clip' : 'document'} size={isSmall ? 14 : 18} />
      </span>
    );
  }
  return (
    <span
      role="img"
      aria-label={kind.name}
      title={kind.name}
      className={look}
      style={{ background: kind.color }}
    >
      <span
        aria-hidden="true"
        className={classes('file-kind-badge__mark', kind.mark.length > 1 && 'file-kind-badge__mark--long')}
      >
        {kind.mark}
      </span>
    </span>
  );
}
