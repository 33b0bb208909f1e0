import { withNames } from "../areas/reminders/fill_ins";
import { championName } from "../shared/champions";
import { matchTime, number } from "../shared/formats";
import { Picture } from "../shared/parts/picture";
import { sceneWords } from "../shared/scene_words";
import { useTexts } from "../shared/texts";
import type { Figures, MatchSummary } from "./review";
import * as texts from "./texts";

const measures = ["minions", "gold", "damage"] as const;

const nameOf = ({ championId, champion }: Figures) => championName(championId, champion);

/** How the match ended, and the player's figures beside his lane opponent's. */
export const Outcome = ({ result, seconds, own, opponent }: MatchSummary) => {
    const t = useTexts(texts);
    const players = [own, ...(opponent ? [opponent] : [])];
    return (
        <>
            <h1 class={result.toLowerCase()}>
                {t.results[result]} <time>{matchTime(seconds)}</time>
            </h1>
            <table class="figures">
                <thead>
                    <tr>
                        <th />
                        <th>{t.score}</th>
                        {measures.map((measure) => (
                            <th key={measure}>{t.measures[measure]}</th>
                        ))}
                    </tr>
                </thead>
                <tbody>
                    {players.map((player) => (
                        <tr key={player === own ? "own" : "opponent"} class={player === own ? "own" : undefined}>
                            <th>
                                <span>
                                    <Picture of="champion" id={player.championId ?? nameOf(player)} name={nameOf(player)} size={28} />
                                    {nameOf(player)}
                                </span>
                            </th>
                            <td>{`${player.kills} / ${player.deaths} / ${player.assists}`}</td>
                            {measures.map((measure) => (
                                <td key={measure}>{number(player[measure])}</td>
                            ))}
                        </tr>
                    ))}
                </tbody>
            </table>
        </>
    );
};

/** What is worth seeing again, and the reminder that rang most. */
export const WorthSeeing = ({ scenes, reminder, open }: MatchSummary & { open: (second: number) => unknown }) => {
    const t = useTexts(texts);
    return (
        <dl>
            {scenes.length > 0 && (
                <div>
                    <dt>{t.scenes}</dt>
                    {scenes.map((scene) => (
                        <dd key={scene.time}>
                            <button type="button" class="scene" onClick={() => void open(scene.time)}>
                                <time>{matchTime(scene.time)}</time>
                                {sceneWords(scene)}
                            </button>
                        </dd>
                    ))}
                </div>
            )}
            {reminder && (
                <div>
                    <dt>{t.reminder(reminder.times)}</dt>
                    <dd>{withNames(reminder.text)}</dd>
                </div>
            )}
        </dl>
    );
};
