import { messageOf } from '../client/app-error';
import './controls.css';

/** Why a form was refused: a failure, or a text of the form's own. */
export function FormError({ error }: { error: Error | string | null }) {
  if (!error) return null;
  return (
    <p className="form-error" role="alert">
      {typeof error === 'string' ? error : messageOf(error)}
    </p>
  );
}
