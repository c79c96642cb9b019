/**
 * The stored form of a PIN: bcrypt, because it needs no `crypto.subtle` (phones open the page over plain
 * HTTP) and the database can check it with pgcrypto, which only reads the `$2a$` prefix.
 */
import { compareSync, genSaltSync, hashSync } from 'bcryptjs';

const COST = 8;

export const isPinHash = (stored: string) => /^\$2a\$\d\d\$[./A-Za-z0-9]{53}$/.test(stored);

export const hashPin = (pin: string) => hashSync(pin, genSaltSync(COST).replace('$2b$', '$2a$'));

export const matchesPinHash = (pin: string, stored: string) => isPinHash(stored) && compareSync(pin, stored);
