const byLevel = [10, 10, 12, 12, 14, 16, 20, 25, 28, 32.5, 35, 37.5, 40, 42.5, 45, 47.5, 50, 52.5];

/** Between these seconds of a match, each half minute that begins makes deaths longer by such a part. */
const growth = [[900, 1800, 0.00425], [1800, 2700, 0.003], [2700, 3300, 0.0145]] as const;
const longest = 1.5;

/** How many seconds the game keeps somebody dead: the same as in `src/base/game/respawn.cpp` */
export const deathLasts = (level: number, second: number) => {
    const factor = growth.reduce((sum, [from, until, each]) => sum + Math.ceil(Math.max(0, Math.min(second, until) - from) / 30) * each, 1);
    return byLevel[Math.min(level, byLevel.length) - 1]! * Math.min(factor, longest);
};
