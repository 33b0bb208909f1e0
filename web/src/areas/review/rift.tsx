import { useMemo } from "preact/hooks";
import { Picture } from "../../shared/parts";
import { mapSize, onMap } from "../../shared/rift";
import { useTexts } from "../../shared/texts";
import { apart } from "./apart";
import { championOf, type Facts } from "./facts";
import * as texts from "./texts";
import { whereabouts } from "./whereabouts";

const pictureSize = (28 / 336) * mapSize; // with its ring

/** The three lanes, as they run past their towers, the river between its two pits, and the bases. */
const Ground = () => (
    <svg viewBox={`0 0 ${mapSize} ${mapSize}`} aria-hidden="true">
        <g transform={`matrix(1 0 0 -1 0 ${mapSize})`}>
            <path class="river" d="M1900 12900Q3600 11500 5000 10400T7410 7410T9945 4312T12900 1900" />
            <circle class="pit" cx="4900" cy="10300" r="900" />
            <circle class="pit" cx="9900" cy="4400" r="900" />
            <path class="lane" d="M1170 3600L1300 11400Q1400 13500 3500 13600L11200 13650M2500 2500L12300 12300M3600 1170L11400 1300Q13500 1400 13600 3500L13650 11200" />
            <circle class="base" r="4300" />
            <circle class="base" cx="14820" cy="14820" r="4300" />
        </g>
    </svg>
);

/** Who was where at a second of the match, as far as it is known; an empty map until then. */
export const Rift = ({ facts, second }: { facts?: Facts; second: number }) => {
    const t = useTexts(texts);
    const placesAt = useMemo(() => facts && whereabouts(facts), [facts]);
    const players = placesAt?.(second) ?? [];
    if (facts && !players.length) return null;
    return (
        <figure class="rift">
            <div>
                <Ground />
                {apart(players, pictureSize, mapSize).map(({ player, isDead, isOld, ...at }) => (
                    <span
                        key={player.slot}
                        class={`${player.is_focus_player ? "self" : player.team.toLowerCase()} ${isDead ? "dead" : isOld ? "old" : ""}`}
                        style={onMap(at)}
                        title={championOf(player)}
                    >
                        <Picture of="champion" id={player.championId} name={championOf(player)} size={24} />
                    </span>
                ))}
            </div>
            <figcaption>{t.mapTells}</figcaption>
        </figure>
    );
};
