/*
 * Finds the address of a post's picture in two sizes, or undefined where a step on the way is
 * missing.
 */
import type { Post } from '../../providers/api/api.provider';

/** For lists. A post may have none. */
export function mediumPicture({ better_featured_image }: Post): string | undefined {
  return better_featured_image?.media_details?.sizes?.medium?.source_url;
}

/**
 * The address comes from the embedded media, so the post must have been asked for with _embed;
 * better_featured_image only decides whether there is a picture.
 */
export function fullPicture({ better_featured_image, _embedded }: Post): string | undefined {
  const picture = _embedded?.['wp:featuredmedia']?.[0];
  return better_featured_image ? picture?.media_details?.sizes?.full?.source_url : undefined;
}
