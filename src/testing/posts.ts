import type { Post } from '../providers/api/api.provider';

/** A post of the news site, with all that it tells of each. */
export function postOf(id: number): Post {
  const rendered = `Post ${id}`;
  return {
    ...{ id, date: '2026-01-01T12:00:00', categories: [5] },
    ...{ title: { rendered }, content: { rendered }, guid: { rendered } },
  };
}
