import { createContext, use } from 'react';

/** Set by a row that names its control in words, so that the control needs no name of its own. */
export const ControlNameContext = createContext<{ nameId?: string; aboutId?: string }>({});

export function useControlName(label?: string) {
  const { nameId, aboutId } = use(ControlNameContext);
  return label ? { 'aria-label': label } : { 'aria-labelledby': nameId, 'aria-describedby': aboutId };
}
