/** Where a panel is: its left, top, right and bottom edge. */
export type Rect = [number, number, number, number];
export type Panels = Map<string, Rect>;

/**
 * What can be seen of an element. At the right or lower edge of the window a panel may reach a part of a pixel beyond it, and
 * for one such grip the program would refuse all: no panel could be moved any more.
 */
export const seenOf = ({ left, top, right, bottom }: Record<"left" | "top" | "right" | "bottom", number>, width: number, height: number): Rect => [
    Math.max(left, 0),
    Math.max(top, 0),
    Math.min(right, width),
    Math.min(bottom, height),
];

const overlap = (one: Rect, other: Rect) =>
    one.map((edge, side) => (side < 2 ? Math.max(edge, other[side]!) : Math.min(edge, other[side]!))) as Rect;
const sizeOf = ([left, top, right, bottom]: Rect) => Math.max(right - left, 0) * Math.max(bottom - top, 0);

/**
 * What both layouts cover. Between a change of the page and its painting nothing else can be seen: what is new isn't
 * there yet, and what has gone leaves a hole. A panel that moves up covers what another one has covered.
 */
export const commonTo = (before: Panels, after: Panels): Panels => {
    const common: Panels = new Map();
    for (const [id, now] of after) {
        const shared = [...before.values()].map((was) => overlap(now, was));
        const largest = shared.sort((one, other) => sizeOf(other) - sizeOf(one))[0];
        if (largest && sizeOf(largest)) common.set(id, largest);
    }
    return common;
};
