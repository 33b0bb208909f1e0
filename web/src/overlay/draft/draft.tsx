import { useLayoutEffect, useState } from "preact/hooks";
import { call } from "../../shared/call";
import { championNamed } from "../../shared/champion_keys";
import { roles } from "../../shared/champion_pool";
import { percent, unknown } from "../../shared/formats";
import { useEvent } from "../../shared/hooks";
import { useTexts } from "../../shared/texts";
import { adviceOf, type AlgoResult, type Champion, stateOf } from "./advice";
import * as texts from "./texts";

interface Session {
    bpFocusedRole?: string;
}

/** Heard all the time: the program tells it before the page knows that there is a draft. */
export const useDraftNews = () => {
    const [result, setResult] = useState<AlgoResult | null>(null);
    const [session, setSession] = useState<Session | null>(null);
    useEvent<[AlgoResult | null]>("tarn:algo-result", ([news]) => setResult(news));
    useEvent<[Session | null]>("tarn:draft-session-update", ([news]) => setSession(news));
    return { result, session };
};

const nameOf = (champion?: Champion) => (champion ? championNamed(champion.key, champion.name) : "?");

const Choice = <T extends string>(props: { label: string; value: string; names: Record<T, string>; options: readonly T[]; choose: (value: string) => void }) => (
    <select aria-label={props.label} value={props.value} onChange={({ currentTarget }) => props.choose(currentTarget.value)}>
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

const Advice = ({ result }: { result: AlgoResult }) => {
    const t = useTexts(texts);
    const { picks, bans, expected, lanes, plan } = adviceOf(result);
    return (
        <>
            {picks.length > 0 && <h2>{t.picks}</h2>}
            <ul class="picks">
                {picks.map(({ champion, share, against }) => (
                    <li key={champion.key}>
                        <b>{nameOf(champion)}</b>
                        {share !== undefined && <span>{t.wins.replace("{share}", percent(share))}</span>}
                        {against && <small>{t.against.replace("{name}", nameOf(against))}</small>}
                    </li>
                ))}
            </ul>
            <Names title={t.bans} champions={bans} />
            <Names title={t.expected} champions={expected} />
            {lanes.length > 0 && <h2>{t.lanes}</h2>}
            <ul class="meetings">
                {lanes.map(({ role, ally, enemy, share }) => (
                    <li key={role}>
                        <small>{t.roles[role]}</small>
                        <span>{(ally || enemy) && `${nameOf(ally)} – ${nameOf(enemy)}`}</span>
                        <b>{share === undefined ? unknown : percent(share)}</b>
                    </li>
                ))}
            </ul>
            {plan && <h2>{t.plan}</h2>}
            {plan && <p>{plan}</p>}
        </>
    );
};

/** Beside the client while champions are chosen. */
export const Draft = ({ result, session }: ReturnType<typeof useDraftNews>) => {
    const t = useTexts(texts);
    const state = stateOf(result);
    const tell = (command: string, args: Record<string, unknown>) => void call(command, args).catch(reportError);
    useLayoutEffect(() => tell("overlay_set_pregame_layout", { payload: { view: "expanded", docked: true } }), []);
    return (
        <main class="draft">
            <header>
                <Choice
                    label={t.role}
                    value={session?.bpFocusedRole || result?._role || ""}
                    names={t.roles}
                    options={roles}
                    choose={(role) => tell("overlay_request_role_algo", { role, automatic: false })}
                />
                <Choice
                    label={t.style}
                    value={result?.stylePreference ?? "balanced"}
                    names={t.styles}
                    options={["balanced", "lane", "team"]}
                    choose={(style) => tell("settings_set_style_preference", { style })}
                />
            </header>
            {state === "ready" ? <Advice result={result!} /> : <p role="status">{t[state]}</p>}
        </main>
    );
};
