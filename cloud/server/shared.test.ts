/** What firms read of each other and of the maker, and what strangers may not do to it. */
import crypto from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { connect, device } from './devices.ts';
import { type Cloud, startCloud } from './index.ts';

const COMMUNITY = '__pelmo_lounge_v1__';

/**
 * One cloud serves all tests here and rows stay from one to the next, so a fixed id such as
 * 'welcome' or 'to-all' should be inserted by one test only.
 */
let cloud: Cloud;
let maker: ReturnType<typeof connect>;
beforeAll(async () => {
  cloud = await startCloud();
  // The service key stands where devices have the publishable one, so these requests run as
  // service_role.
  maker = connect({ url: cloud.url, anonKey: cloud.serviceKey });
});
afterAll(() => cloud.stop());

type Client = Awaited<ReturnType<typeof device>>;
const logs = (client: Client) => client.from('tq_audit_logs');

/**
 * Only builds the row; the caller sends it. The fields go into the record in after_data, not into
 * the columns: aPost('pelmo_lounge', { likes: 900 }) claims 900 likes there. To change a column,
 * spread the result and override it. The id is also the target_id, and a community row where the
 * two differ is refused.
 */
function aPost(target_type = 'pelmo_gallery', fields: object = {}, action_type = 'POST') {
  const id = crypto.randomUUID();
  const record = { title: '채널간판', likes: 1, ...fields };
  const title = { actor_name: '서울 김실장', target_title: '채널간판' };
  return {
    id,
    workspace_id: COMMUNITY,
    target_type,
    target_id: id,
    action_type,
    ...title,
    after_data: record,
  };
}

const read = async (client: Client, id: string) =>
  (await logs(client).select('action_type, actor_name, target_title, after_data').eq('id', id).single())
    .data!;

test('a community post is read by all, changed by its author, and empty once he has taken it back', async () => {
  const [author, reader] = [await device(cloud), await device(cloud, 'firm-1')];
  const post = aPost();
  expect((await logs(author).upsert(post)).error).toBeNull();
  expect(await read(reader, post.id)).toMatchObject({ after_data: { title: '채널간판' } });
  // 42501 is the Postgres code for insufficient privilege, so the refusal comes from the rules of
  // the database.
  expect((await logs(reader).upsert({ ...post, target_title: 'x' })).error?.code).toBe('42501');
  // The author sends the title and names along with the deletion. The exact comparison below shows
  // that the server itself empties them and leaves just the mark.
  const hidden = {
    ...post,
    action_type: 'GALLERY_DELETE',
    after_data: { ...post.after_data, isDeleted: true },
  };
  expect((await logs(author).upsert(hidden)).error).toBeNull();
  expect(await read(reader, post.id)).toEqual({
    action_type: 'GALLERY_DELETE',
    actor_name: null,
    target_title: null,
    after_data: { isDeleted: true },
  });
});

test('a like counts once for each device, and revives nothing', async () => {
  const [author, fan, other] = [await device(cloud), await device(cloud), await device(cloud)];
  // The author claims 900 likes, yet the first like below brings the count to 2, so his claim
  // counts as no more than 1.
  const post = aPost('pelmo_lounge', { likes: 900 });
  await logs(author).upsert(post);
  const like = async (client: Client, is_liked: boolean) =>
    (await client.rpc('like_community_post', { post_id: post.id, is_liked })).data;
  // The calls run one after another: the fan's first like makes 2, his second changes nothing, and
  // the other device makes 3.
  expect([await like(fan, true), await like(fan, true), await like(other, true)]).toEqual([2, 2, 3]);
  expect(await like(fan, false)).toBe(2);
  // An author who writes his post again with an old count doesn't take the likes of others away.
  await logs(author).upsert(post);
  expect((await read(fan, post.id)).after_data.likes).toBe(2);
  await logs(author).upsert({ ...post, action_type: 'LOUNGE_DELETE' });
  // A like on a deleted post answers null, and the next line checks that it wrote no count back
  // into the emptied record.
  expect(await like(fan, true)).toBeNull();
  expect((await read(fan, post.id)).after_data).toEqual({ isDeleted: true });

  // A post of the maker can have a plain word as its id. Its record starts with 1 like, so the
  // fan's makes 2.
  const ofMaker = { ...aPost('pelmo_lounge'), id: 'welcome', target_id: 'welcome' };
  await logs(maker).insert(ofMaker);
  expect((await fan.rpc('like_community_post', { post_id: 'welcome', is_liked: true })).data).toBe(2);
});

// The fields override columns of a row that is accepted as aPost makes it, so a refusal is due to
// them alone. The first element of each pair completes the name of the test.
test.each<[string, object]>([
  ["in the place of another's post", { target_id: crypto.randomUUID() }],
  ["under a built-in post's id", { id: 'seed_tip_permit', target_id: 'seed_tip_permit' }],
  ['of a type that no board shows', { target_type: 'member_usage_stats' }],
  ['with a megabyte of text', { target_type: 'pelmo_jobs', target_title: 'x'.repeat(1e6) }],
  ['with a record that is none', { after_data: [] }],
])('a community row %s is refused', async (_, fields) => {
  expect((await logs(await device(cloud)).insert({ ...aPost(), ...fields })).error).not.toBeNull();
});

test('a post has its time of writing for good, and never one in the future', async () => {
  const author = await device(cloud);
  // The wish for 2099 is sent at both upserts: the first must store the present time instead, and
  // the second must leave that time alone.
  const post = { ...aPost(), created_at: '2099-01-01T00:00:00Z' };
  await logs(author).upsert(post);
  const time = async () =>
    (await logs(author).select('created_at').eq('id', post.id).single()).data!.created_at;
  const written = await time();
  // The extra second allows for a small difference between the two clocks or their rounding.
  expect(Date.parse(written)).toBeLessThanOrEqual(Date.now() + 1000);
  await logs(author).upsert(post);
  expect(await time()).toBe(written);
});

test('an author removes his own picture, nobody else does', async () => {
  const [author, stranger] = [await device(cloud), await device(cloud)];
  const name = `gallery/2026-12/${crypto.randomUUID()}.webp`;
  const pictures = (client: Client) => client.storage.from('pelmo-lounge');
  await pictures(author).upload(name, new Blob(['x'], { type: 'image/webp' }));
  const { publicUrl } = pictures(author).getPublicUrl(name).data;
  const status = async () => (await fetch(publicUrl)).status;
  // Removing another's picture gives an empty list instead of an error, so the public address is
  // asked as well to see that the file is still there.
  expect((await pictures(stranger).remove([name])).data).toEqual([]);
  expect(await status()).toBe(200);
  expect((await pictures(author).remove([name])).data).toMatchObject([{ name }]);
  expect(await status()).toBe(404);
});

test("the maker's notes: a firm reads its own and those for all, and answers without other firms reading it", async () => {
  const [member, stranger] = [await device(cloud, 'firm-10'), await device(cloud, 'firm-11')];
  const note = { target_type: 'admin_direct_note', workspace_id: 'direct_note' };
  // Four ways of addressing a note: to all by its target_id, to one firm by target_workspace_id,
  // by lying in the firm's own workspace, and lying in one firm's workspace while naming another.
  // In the last case the named firm counts: firm-10 reads 'filed-elsewhere', firm-11 doesn't.
  const { error } = await logs(maker).insert([
    { ...note, id: 'to-all', target_id: 'broadcast:all', after_data: { body: '점검 안내' } },
    { ...note, id: 'to-one', target_id: 'ws', after_data: { body: '입금', target_workspace_id: 'firm-10' } },
    { ...note, id: 'filed', target_id: 'ws', workspace_id: 'firm-10', after_data: { body: '계약' } },
    {
      ...note,
      id: 'filed-elsewhere',
      target_id: 'ws',
      workspace_id: 'firm-11',
      after_data: { body: '환불', target_workspace_id: 'firm-10' },
    },
  ]);
  expect(error).toBeNull();
  const notesOf = async (client: Client) =>
    (await logs(client).select('id').eq('target_type', note.target_type).order('id')).data!.map(
      ({ id }) => id,
    );
  expect(await notesOf(stranger)).toEqual(['to-all']);
  expect(await notesOf(member)).toEqual(['filed', 'filed-elsewhere', 'to-all', 'to-one']);

  // Besides the reply, this tries to change the text of the note and turn it into one for all. The
  // rows read back below have the reply and the new action_type, but their old body and target_id.
  const answer = {
    action_type: 'replied',
    after_data: { body: '가짜', reply_text: '네' },
    target_id: 'broadcast:all',
  };
  const ids = ['filed', 'to-all', 'to-one'];
  // Two of the three ids: the note to all can be read by the member but not answered in place,
  // since other firms would read the answer. Such replies are rows of their own, tested at the
  // end.
  expect((await logs(member).update(answer).in('id', ids).select('id')).data).toHaveLength(2);
  expect((await logs(stranger).update(answer).in('id', ids).select('id')).data).toEqual([]);
  const { data } = await logs(maker).select('action_type, target_id, after_data').in('id', ids).order('id');
  expect(data).toEqual([
    { action_type: 'replied', target_id: 'ws', after_data: { body: '계약', reply_text: '네' } },
    { action_type: null, target_id: 'broadcast:all', after_data: { body: '점검 안내' } },
    {
      action_type: 'replied',
      target_id: 'ws',
      after_data: { body: '입금', target_workspace_id: 'firm-10', reply_text: '네' },
    },
  ]);

  // Each of two members sends the list without the other's reply, and a third only says that the note was read.
  const [first, second] = ['첫째', '둘째'].map((text, i) => ({ text, at: `2026-03-1${i}` }));
  // The later reply is sent first, then the earlier one without it, then an empty list. The server
  // has to join them by time, 2026-03-10 before 2026-03-11, take reply_text and replied_at from
  // the latest, and not let 'read' replace 'replied'.
  for (const after_data of [{ replies: [second] }, { replies: [first] }, { replies: [], reply_text: '' }])
    await logs(member).update({ action_type: 'read', after_data }).eq('id', 'filed');
  expect((await logs(maker).select('action_type, after_data').eq('id', 'filed').single()).data).toMatchObject(
    {
      action_type: 'replied',
      after_data: { replies: [first, second], reply_text: '둘째', replied_at: '2026-03-11' },
    },
  );

  const reply = {
    target_type: 'admin_note_reply',
    target_id: 'to-all',
    after_data: { text: '확인했습니다' },
  };
  // The reply lies in the workspace of the firm that wrote it, so the other firm gets an empty
  // list and the maker the one row.
  expect((await logs(member).insert({ ...reply, workspace_id: 'firm-10' })).error).toBeNull();
  const repliesTo = async (client: Client) =>
    (await logs(client).select('after_data').eq('target_type', 'admin_note_reply')).data;
  expect(await repliesTo(stranger)).toEqual([]);
  expect(await repliesTo(maker)).toEqual([{ after_data: reply.after_data }]);
});

test('nobody else speaks as the maker', async () => {
  const member = await device(cloud, 'firm-12');
  // Each type is tried on a community post and on a row of the firm's own, both as a new row and
  // by changing an existing one.
  for (const target_type of ['admin_direct_note', 'app_update_popup_config']) {
    for (const post of [
      aPost(),
      { id: crypto.randomUUID(), workspace_id: 'firm-12', target_type: 'event' },
    ]) {
      // The refused insert leaves nothing behind, so the same id can be used for the plain row on
      // the next line, which is then the target of the update.
      expect((await logs(member).insert({ ...post, target_type })).error?.code).toBe('42501');
      expect((await logs(member).insert(post)).error).toBeNull();
      expect((await logs(member).update({ target_type }).eq('id', post.id)).error?.code).toBe('42501');
    }
  }
  await maker.from('tq_app_releases').upsert({ id: 'zodaz_latest', version: '1.2.0' });
  const releases = member.from('tq_app_releases');
  expect((await releases.select('version').maybeSingle()).data).toEqual({ version: '1.2.0' });
  expect((await releases.update({ version: '9' }).eq('id', 'zodaz_latest')).error?.code).toBe('42501');
});
