import type { MapPoint } from "../../shared/rift";

const rounds = 60;
const goldenAngle = 2.4;

/** Moves apart what would hide each other on the map, as little as it takes. What is as wide as `distance` stays whole. */
export const apart = <T extends MapPoint>(places: readonly T[], distance: number, size: number): T[] => {
    const inside = (value: number) => Math.min(size - distance / 2, Math.max(distance / 2, value));
    // Of several at one point, each has a way of its own from the start.
    const moved = places.map((place, i) => ({ ...place, x: place.x + Math.cos(goldenAngle * i), y: place.y + Math.sin(goldenAngle * i) }));
    for (let round = 0; round < rounds; round += 1) {
        for (const [i, one] of moved.entries())
            for (const other of moved.slice(i + 1)) {
                const x = other.x - one.x, y = other.y - one.y;
                const far = Math.hypot(x, y) || 1;
                const push = Math.max(0, distance - far) / far / 4; // all of it at once would throw them farther than they need
                one.x -= push * x;
                one.y -= push * y;
                other.x += push * x;
                other.y += push * y;
            }
        for (const place of moved) Object.assign(place, { x: inside(place.x), y: inside(place.y) });
    }
    return moved;
};
