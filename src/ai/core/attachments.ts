/** Types whose content is added to the task as text. */
export const TEXT_TYPES = /^(text\/|application\/(json|xml|csv|x-yaml|javascript|vnd\.ms-excel))/i;

/** The pictures every provider with eyes can read. */
export const IMAGE_TYPES: readonly string[] = ['image/png', 'image/jpeg', 'image/gif', 'image/webp'];
