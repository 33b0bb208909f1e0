import { championId } from "../../shared/champion_keys";
import type { MapPoint } from "../../shared/rift";
import { deathLasts } from "./death_timer";
import { deathsOf, type Facts, type MinimapLook, playersOf, type RosterPlayer } from "./facts";

export interface Whereabouts extends MapPoint {
    player: RosterPlayer;
    isDead: boolean;
    /** He may well be somewhere else by now. */
    isOld: boolean;
}

/** Where somebody was, at a second of the match */
interface Sighting extends MapPoint {
    time: number;
}

/** From a death to the return */
interface Death {
    from: number;
    until: number;
    /** The recording saw him come back to life. */
    isReturnSeen: boolean;
}

const oldAfter = 10;
const shortestDeath = 5;
const fountains = { blue: { x: 554, y: 581 }, red: { x: 14287, y: 14383 } };
const fountainOf = ({ participantId }: RosterPlayer) => (participantId <= 5 ? fountains.blue : fountains.red);

const sighting = ({ x, y }: MapPoint, ms: number): Sighting => ({ x, y, time: ms / 1000 });
const inOrder = (sightings: Sighting[]) => sightings.sort((a, b) => a.time - b.time);

const minutesOf = ({ payload }: Facts) => payload.postgame_authority.coach_timeline_v1?.timeline?.frames ?? [];
const killsIn = (facts: Facts) =>
    minutesOf(facts).flatMap(({ events }) =>
        events.flatMap(({ type, timestamp, killerId, victimId, position }) =>
            type === "CHAMPION_KILL" && position ? [{ killerId, victimId, at: sighting(position, timestamp) }] : [],
        ),
    );

const isSure = (icon: MinimapLook["detections"][number]) => icon.xy_valid && !icon.identityAmbiguous && !icon.appearanceOnly;

/** Whom the recording saw on the game's own minimap, and where */
const recorded = ({ payload }: Facts) => {
    const looks = payload.postgame_authority.coordinate_evidence?.user_perspective_minimap?.timeline ?? [];
    const playerOf = ({ champion = "", team }: MinimapLook["detections"][number]) => {
        const id = championId(champion);
        return playersOf(payload).find((each) => each.championId === id && each.team.toLowerCase() === team);
    };
    return looks.flatMap(({ game_time_ms: time, detections }) =>
        detections.filter(isSure).flatMap((icon) => (time !== null && icon.game_coord ? [{ player: playerOf(icon), at: sighting(icon.game_coord, time) }] : [])),
    );
};

const levelOf = (facts: Facts, id: number, second: number) =>
    minutesOf(facts)
        .flatMap(({ events }) => events)
        .findLast(({ type, participantId, timestamp }) => type === "LEVEL_UP" && participantId === id && timestamp <= 1000 * second)?.level ?? 1;

/**
 * Without a recording nobody tells when somebody comes back to life: then his level does, unless he is seen elsewhere
 * before. Until he is back, the timeline has him where he fell.
 */
const deathsIn = (facts: Facts, id: number, seen: readonly Sighting[]): Death[] => {
    const { transitions = [], deadSpans = [] } = facts.minimapEvents ?? {};
    return deathsOf(facts, id).map((from, index, all) => {
        const next = all[index + 1] ?? Infinity;
        const isItsOwn = (participantId: number, ms: number) => participantId === id && ms > 1000 * from && ms <= 1000 * next;
        const back = transitions.find(({ kind, participantId, timeMs }) => kind === "respawn" && isItsOwn(participantId, timeMs));
        if (back) return { from, until: back.timeMs / 1000, isReturnSeen: true };
        const seenDead = deadSpans.filter(({ participantId, endMs }) => isItsOwn(participantId, endMs)).map(({ endMs }) => endMs / 1000);
        const surelyDead = Math.max(from + shortestDeath, ...seenDead);
        const fell = seen.findLast(({ time }) => time <= from);
        const alive = seen.find(({ x, y, time }) => time > surelyDead && (x !== fell?.x || y !== fell.y));
        const nominal = Math.max(surelyDead, from + deathLasts(levelOf(facts, id, from), from));
        return { from, until: Math.min(next, alive?.time ?? Infinity, nominal), isReturnSeen: false };
    });
};

/** Tells who is where at a second of the match: at his newest known place, or where he lies dead. */
export const whereabouts = (facts: Facts) => {
    const minutes = minutesOf(facts), kills = killsIn(facts), looks = recorded(facts);
    const lives = playersOf(facts.payload).map((player) => {
        const id = player.participantId;
        const seen = inOrder([
            ...kills.filter(({ victimId }) => victimId === id).map(({ at }) => at),
            ...minutes.flatMap(({ timestamp, participantFrames }) => {
                const position = Object.values(participantFrames).find((each) => each?.participantId === id)?.position;
                return position ? [sighting(position, timestamp)] : [];
            }),
            ...looks.filter((look) => look.player === player).map(({ at }) => at),
        ]);
        const deaths = deathsIn(facts, id, seen);
        const deathAt = (second: number) => deaths.find(({ from, until }) => from <= second && second < until);
        const own = kills.filter(({ killerId }) => killerId === id).map(({ at }) => at); // he is close to his victim
        const returns = deaths.filter(({ isReturnSeen }) => isReturnSeen).map(({ until }) => ({ ...fountainOf(player), time: until }));
        // What he has done or left behind may still kill, and be taken for him, while he lies where he fell.
        const places = inOrder([...seen, ...own, ...returns]).filter(({ time }) => (deathAt(time)?.from ?? time) === time);
        return { player, deathAt, places };
    });
    return (second: number): Whereabouts[] =>
        lives.flatMap(({ player, deathAt, places }) => {
            const death = deathAt(second);
            const last = places.findLast(({ time }) => time <= (death?.from ?? second));
            return last ? [{ player, x: last.x, y: last.y, isDead: !!death, isOld: !death && second - last.time > oldAfter }] : [];
        });
};
