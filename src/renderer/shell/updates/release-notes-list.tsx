import './release-notes-list.css';
import { uiTexts } from '../../texts/ui-texts';

export function ReleaseNotesList({ notes }: { notes: readonly string[] }) {
  if (notes.length === 0) return <p>{uiTexts.update.noNotes}</p>;
  return (
    <ul className="release-notes">
      {notes.map((note, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the lines of one release never change
        <li key={index}>{note}</li>
      ))}
    </ul>
  );
}
