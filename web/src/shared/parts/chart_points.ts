type Point = readonly [number, number];

const mostPoints = 300;

/** At most 300 points, with the extremes of what was left out: a short peak must not vanish. */
export const thinned = (points: readonly Point[]): readonly Point[] => {
    if (points.length <= mostPoints) return points;
    const size = Math.ceil(points.length / (mostPoints / 2));
    const kept: Point[] = [];
    for (let from = 0; from < points.length; from += size) {
        const some = points.slice(from, from + size);
        const extreme = (sign: 1 | -1) => some.reduce((best, point) => (sign * point[1] > sign * best[1] ? point : best));
        const both = [extreme(1), extreme(-1)].sort((a, b) => a[0] - b[0]);
        kept.push(...(both[0] === both[1] ? [both[0]!] : both));
    }
    return kept;
};
