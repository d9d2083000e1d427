/**
 * A camera that follows something moves the map with every frame, and the renderer reports a whole move each time. These
 * moves carry a mark, for those who wait for a move's end.
 */
export const followMove = { isFollowMove: true };

export const isFollowMove = (event: object): boolean => 'isFollowMove' in event;
