import { createContext } from 'preact';

/** The id of the modal that a component stands in; empty outside. */
export const ModalId = createContext('');
