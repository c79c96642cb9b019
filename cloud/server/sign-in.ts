/** Devices sign in without a name or a password: what they hold is a refresh token and short-lived access tokens. */
import crypto from 'node:crypto';
import type { Caller, Database } from './database.ts';
import { json, parseBody, Refusal, type Reply, type Request } from './http.ts';

/**
 * The member names are also the names of the rows in auth.keys. Renaming one would give an
 * existing data folder a new key under the new name, and devices or tokens that rely on the old
 * value would be refused.
 */
export interface Keys {
  /** Entered in the program; tells devices of this cloud from strangers, opens nothing by itself. */
  publishable: string;
  /** For the maker's own tools: passes all row rules. */
  secret: string;
  /** Signs the access tokens. */
  signing: string;
}

/**
 * Access tokens are checked by signature and expiry alone, so this is how long one works before
 * the device has to refresh.
 */
const TOKEN_SECONDS = 3600;
/** New devices an hour from one address: slows down whoever makes devices in order to guess passcodes. */
const NEW_DEVICES = 30;

const randomKey = (prefix: string) => prefix + crypto.randomBytes(24).toString('base64url').slice(0, 31);
/**
 * Sessions are stored with this hash of the refresh token, and looked up by hashing what the
 * device sends; the token itself is not in the table.
 */
const hashOf = (token: string) => crypto.createHash('sha256').update(token).digest('base64');

/** Made once and kept with the data, so that a copied data folder is the same cloud. */
export const loadKeys = (db: Database): Promise<Keys> =>
  db.asServer(async (tx) => {
    // New keys are drawn at every start, but rows already there win over them. That is why the
    // result is read back from the table: returning these would give a restarted cloud keys that
    // its devices don't know.
    const fresh: Keys = {
      publishable: randomKey('sb_publishable_'),
      secret: randomKey('sb_secret_'),
      signing: crypto.randomBytes(32).toString('base64url'),
    };
    await tx.query('insert into auth.keys select * from json_each_text($1) on conflict do nothing', [fresh]);
    const { rows } = await tx.query<{ name: string; value: string }>('select name, value from auth.keys');
    return Object.fromEntries(rows.map(({ name, value }) => [name, value])) as unknown as Keys;
  });

const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString('base64url');
const signatureOf = (text: string, { signing }: Keys) =>
  crypto.createHmac('sha256', signing).update(text).digest('base64url');
/**
 * Compares digests instead of the texts, so the time it takes doesn't follow how many leading
 * characters of a guess are right.
 */
const isSame = (a: string, b: string) => hashOf(a) === hashOf(b);

function signAccessToken(claims: Record<string, unknown>, keys: Keys): string {
  // The signature covers the encoded text, not the claims as an object, so callerOf can check the
  // received characters as they are. The base64url alphabet has no dot, which keeps the three
  // parts separable.
  const text = `${encode({ alg: 'HS256', typ: 'JWT' })}.${encode(claims)}`;
  return `${text}.${signatureOf(text, keys)}`;
}

/** Who sends this token: a key of the cloud or the access token of a signed-in device. */
export function callerOf(token: string, keys: Keys): Caller {
  // The two keys are plain strings and not tokens of three parts, so they have to be recognised
  // before the token is split.
  if (isSame(token, keys.publishable)) return { role: 'anon', claims: { role: 'anon' } };
  if (isSame(token, keys.secret)) return { role: 'service_role', claims: { role: 'service_role' } };
  const refuse = (message: string) =>
    new Refusal(401, { code: 'PGRST301', message, details: null, hint: null });
  const [head, body, signature] = token.split('.');
  // The algorithm named in the head is not consulted: the signature is computed with HS256 in any
  // case. A token that says "none" and ends in a dot has an empty third part and is refused here.
  if (!head || !body || !signature || !isSame(signature, signatureOf(`${head}.${body}`, keys))) {
    throw refuse('JWSError JWSInvalidSignature');
  }
  // Parsed only after the signature has matched, so the text is one that was signed with this
  // cloud's key.
  const claims = JSON.parse(Buffer.from(body, 'base64url').toString('utf8'));
  // The claim is in seconds, Date.now() in milliseconds.
  if (claims.exp * 1000 < Date.now()) throw refuse('JWT expired');
  return { role: 'authenticated', claims };
}

interface User {
  id: string;
  data: Record<string, unknown>;
  created_at: string;
}

/**
 * The shape in which the auth client expects a user. Devices have no email, phone or identities,
 * so those are fixed blanks; only the id, the data and the time come from the row.
 */
const describe = ({ id, data, created_at }: User) => ({
  id,
  aud: 'authenticated',
  role: 'authenticated',
  email: '',
  phone: '',
  app_metadata: {},
  user_metadata: data,
  identities: [],
  created_at,
  updated_at: created_at,
  is_anonymous: true,
});

/**
 * Needs auth.users under the alias u in every query that uses it, even the insert. to_json makes
 * the time arrive as a string, as User declares it, instead of a Date.
 */
const USER = 'u.id, u.data, to_json(u.created_at) as created_at';
/**
 * Sign-in errors have error_code and msg, unlike the refusal in callerOf with its code, message,
 * details and hint, because different parts of the client read them.
 */
const refuse = (status: number, error_code: string, msg: string) =>
  new Refusal(status, { code: status, error_code, msg });

export function signInService(db: Database, keys: Keys) {
  // Kept in memory for as long as this service lives, so a restart begins counting afresh.
  const newDevices = new Map<string, number[]>();

  const session = (user: User, sessionId: string, refresh_token: string): Reply => {
    const now = Math.floor(Date.now() / 1000);
    // ownUser and signOut later find the session by session_id, and signOut the user by sub, so
    // both must stay in the token. A token made at second 1000 has exp 4600.
    const claims = {
      sub: user.id,
      aud: 'authenticated',
      role: 'authenticated',
      is_anonymous: true,
      session_id: sessionId,
      iat: now,
      exp: now + TOKEN_SECONDS,
    };
    return json(200, {
      access_token: signAccessToken(claims, keys),
      token_type: 'bearer',
      expires_in: TOKEN_SECONDS,
      expires_at: claims.exp,
      refresh_token,
      user: describe(user),
    });
  };

  const signUp = async (request: Request): Promise<Reply> => {
    const body = (await parseBody(request)) as { email?: string; phone?: string; data?: object };
    if (body.email || body.phone) throw refuse(422, 'email_provider_disabled', 'Only devices sign in here');
    // mayAdd also records the device, so it comes after the check for email and phone: a sign-up
    // refused there uses up none of the thirty places.
    if (!mayAdd(newDevices, request.from)) {
      throw refuse(429, 'over_request_rate_limit', 'Too many new devices from this address');
    }
    const token = crypto.randomBytes(24).toString('base64url');
    const { user, id } = await db.asServer(async (tx) => {
      const made = await tx.query<User>(`insert into auth.users as u (data) values ($1) returning ${USER}`, [
        body.data ?? {},
      ]);
      const user = made.rows[0]!;
      const { rows } = await tx.query<{ id: string }>(
        'insert into auth.sessions (user_id, token_hash) values ($1, $2) returning id',
        [user.id, hashOf(token)],
      );
      return { user, id: rows[0]!.id };
    });
    return session(user, id, token);
  };

  // Answers with the same refresh token and a new access token. The session row isn't changed, so
  // a device that lost the answer can ask again with what it has, until the session is deleted.
  const refresh = async (request: Request): Promise<Reply> => {
    const { refresh_token = '' } = (await parseBody(request)) as { refresh_token?: string };
    const { rows } = await db.asServer((tx) =>
      tx.query<User & { session_id: string }>(
        `select ${USER}, s.id as session_id from auth.sessions s join auth.users u on u.id = s.user_id
         where s.token_hash = $1`,
        [hashOf(String(refresh_token))],
      ),
    );
    const user = rows[0];
    if (!user) throw refuse(400, 'refresh_token_not_found', 'Invalid Refresh Token: Refresh Token Not Found');
    return session(user, user.session_id, refresh_token);
  };

  // Goes through the session and not just the claims, so a signed-out device gets 403 even while
  // its access token hasn't expired. A caller with one of the cloud's keys has no session_id and
  // ends there too.
  const ownUser = async ({ caller }: Request): Promise<Reply> => {
    const { rows } = await db.asServer((tx) =>
      tx.query<User>(
        `select ${USER} from auth.sessions s join auth.users u on u.id = s.user_id
         where s.id = $1`,
        [caller.claims.session_id ?? null],
      ),
    );
    if (!rows[0]) throw refuse(403, 'session_not_found', 'Session from session_id claim does not exist');
    return json(200, describe(rows[0]));
  };

  const signOut = async ({ caller, query }: Request): Promise<Reply> => {
    const { sub = null, session_id = null } = caller.claims;
    // 'local' ends just this session, 'others' all of the user's but this one, and any other
    // value, as well as none, ends them all. A caller without a sub matches no row and still gets
    // 204.
    const scope = query.get('scope') ?? 'global';
    await db.asServer((tx) =>
      tx.query(
        `delete from auth.sessions where user_id = $1 and
           case $3::text when 'local' then id = $2 when 'others' then id <> $2 else true end`,
        [sub, session_id, scope],
      ),
    );
    return { status: 204 };
  };

  // Paths come without a leading slash. This function isn't async, so an unknown route throws at
  // the call itself, while the handlers refuse through their promise.
  return (request: Request): Promise<Reply> => {
    const route = `${request.method} ${request.path}`;
    if (route === 'POST signup') return signUp(request);
    if (route === 'POST token' && request.query.get('grant_type') === 'refresh_token')
      return refresh(request);
    if (route === 'GET user') return ownUser(request);
    if (route === 'POST logout') return signOut(request);
    throw refuse(404, 'not_found', `No such sign-in: ${route}`);
  };
}

/** Devices on this PC itself are not counted. */
export function mayAdd(seen: Map<string, number[]>, address: string, now = Date.now()): boolean {
  if (/^(::ffff:)?127\.|^::1$/.test(address)) return true;
  // A sliding hour, not a clock hour: each entry drops out exactly 3,600,000 ms after it was made.
  const recent = (seen.get(address) ?? []).filter((at) => now - at < 3_600_000);
  // A refused attempt is not recorded, so trying again and again doesn't lengthen the wait.
  if (recent.length >= NEW_DEVICES) return false;
  seen.set(address, [...recent, now]);
  return true;
}
