import { call } from "../../shared/call";
import { championId, championNamed } from "../../shared/champion_keys";
import { percent, unknown } from "../../shared/formats";
import { Picture } from "../../shared/parts/picture";
import { useTexts } from "../../shared/texts";
import type { Champion, News } from "./advice";
import { reportInDraft } from "./draft_over";
import * as texts from "./texts";

const nameOf = (champion?: Champion) => (champion ? championNamed(champion.key, champion.name) : "?");

export const Choice = <T extends string>(props: { label: string; value: string; names: Record<T, string>; options: readonly T[]; choose: (value: string) => void }) => (
    <select aria-label={props.label} value={props.value} onChange={({ currentTarget }) => props.choose(currentTarget.value)}>
        {!props.options.some((option) => option === props.value) && (
            <option value={props.value} disabled>
                {props.label}
            </option>
        )}
        {props.options.map((option) => (
            <option key={option} value={option}>
                {props.names[option]}
            </option>
        ))}
    </select>
);

const Names = ({ title, champions }: { title: string; champions: Champion[] }) =>
    champions.length ? (
        <p>
            <small>{title}</small> {champions.map(nameOf).join(" · ")}
        </p>
    ) : null;

/** In the main window. */
const openBuild = ({ key }: Champion) =>
    void call("overlay_open_live_workspace", { payload: { championId: championId(key) ?? null } }).catch(reportInDraft);

/** Whom to pick and to ban. */
export const Picks = ({ news: { picks, bans, expected } }: { news: News }) => {
    const t = useTexts(texts);
    return (
        <>
            {picks.length > 0 && <h2>{t.picks}</h2>}
            <ul class="picks">
                {picks.map(({ champion, share, against }) => (
                    <li key={champion.key}>
                        <button type="button" title={t.openBuild} onClick={() => openBuild(champion)}>
                            <Picture of="champion" id={championId(champion.key) ?? champion.key} name={nameOf(champion)} />
                            <b>{nameOf(champion)}</b>
                            {share !== undefined && <span>{t.wins.replace("{share}", percent(share))}</span>}
                            {against && <small>{t.against.replace("{name}", nameOf(against))}</small>}
                        </button>
                    </li>
                ))}
            </ul>
            <Names title={t.bans} champions={bans} />
            <Names title={t.expected} champions={expected} />
        </>
    );
};

/** One in fifty more or fewer is an even lane. */
const standing = (share = 0.5) => (share >= 0.52 ? "ahead" : share <= 0.48 ? "behind" : undefined);

/** Who meets whom, and what the line-up is good at. */
export const Lineup = ({ news: { lanes, plan } }: { news: News }) => {
    const t = useTexts(texts);
    return (
        <>
            {lanes.length > 0 && <h2>{t.lanes}</h2>}
            <ul class="meetings">
                {lanes.map(({ role, ally, enemy, share }) => (
                    <li key={role}>
                        <small>{t.roles[role]}</small>
                        <span>{(ally || enemy) && `${nameOf(ally)} – ${nameOf(enemy)}`}</span>
                        <b class={standing(share)}>{share === undefined ? unknown : percent(share)}</b>
                    </li>
                ))}
            </ul>
            {plan && <h2>{t.plan}</h2>}
            {plan && <p>{plan}</p>}
        </>
    );
};

export const Status = ({ state }: { state: Exclude<News["state"], "ready"> }) => <p role="status">{useTexts(texts)[state]}</p>;
