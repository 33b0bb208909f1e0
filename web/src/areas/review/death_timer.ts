import timer from "death-timer";

/** How many seconds the game keeps somebody dead who falls at that second of a match */
export const deathLasts = (level: number, second: number) => {
    const halfMinutes = ({ after, until }: (typeof timer.growth)[number]) => Math.ceil(Math.max(0, Math.min(second, until) - after) / 30);
    const growth = timer.growth.reduce((sum, stretch) => sum + halfMinutes(stretch) * stretch.eachHalfMinute, 0);
    return timer.secondsByLevel[Math.min(level, timer.secondsByLevel.length) - 1]! * (1 + Math.min(growth, timer.mostGrowth));
};
