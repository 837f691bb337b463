import type { ComponentProps } from 'react';
import { classes } from './classes';
import './controls.css';

export function TextInput({ className, ...rest }: ComponentProps<'input'>) {
  return <input className={classes('input', className)} {...rest} />;
}

export function TextArea({ className, ...rest }: ComponentProps<'textarea'>) {
  return <textarea className={classes('input', className)} {...rest} />;
}

export function Select({ className, ...rest }: ComponentProps<'select'>) {
  return <select className={classes('input', className)} {...rest} />;
}
