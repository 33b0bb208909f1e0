import { useState } from "preact/hooks";
import { call, type Failure } from "../../shared/call";
import { championId } from "../../shared/champion_keys";
import { championOptions } from "../../shared/champion_options";
import { mostHeroes, type Role, roles } from "../../shared/champion_pool";
import { championName } from "../../shared/champions";
import { meaningOf, whyNotSaved, wordsFor } from "../../shared/errors";
import { Await, Button, List, OneOf, Page, Player, Section, State } from "../../shared/parts";
import { open } from "../../shared/router";
import { championPool, saveHeroes } from "../../shared/saved_pool";
import { session } from "../../shared/session";
import { source, useSource } from "../../shared/source";
import { useTexts } from "../../shared/texts";
import "./champions.css";
import * as texts from "./texts";

/** What the backend thinks of the pool. Without access it says why. */
interface PoolHealth {
    access?: { granted: boolean; reason?: string };
    roles: Partial<Record<Role, { summary?: string; champions?: { championId: number; summary?: string }[] }>>;
}
const health = source<PoolHealth>({ ask: "bp_pool_health", event: "tarn:bp-pool-state" });

const RolePool = ({ role, heroes, source }: { role: Role; heroes: number[]; source: string }) => {
    const t = useTexts(texts);
    const [failure, setFailure] = useState<Failure>();
    const save = (changed: number[]) =>
        saveHeroes(role, changed).then(
            () => setFailure(undefined),
            setFailure,
        );
    const others = championOptions().filter(({ value }) => !heroes.includes(championId(value)!));
    return (
        <Section title={t.roles[role]} note={failure ? whyNotSaved(failure, t.notSaved) : heroes.length ? (source === "user" ? t.own : t.worked) : undefined}>
            {heroes.length ? (
                <List
                    items={heroes}
                    row={(id) => (
                        <span class="pool-champion" key={id}>
                            <Player champion={{ id, name: championName(id, String(id)) }} />
                            <button type="button" class="quiet" aria-label={`${t.remove}: ${championName(id)}`} onClick={() => void save(heroes.filter((each) => each !== id))}>
                                {t.remove}
                            </button>
                        </span>
                    )}
                />
            ) : (
                <p class="pool-note">{t.none}</p>
            )}
            {heroes.length < mostHeroes && (
                <OneOf button label={t.add} text={t.add} options={others} change={(key) => void save([...heroes, championId(key)!])} />
            )}
        </Section>
    );
};

/** The backend's reason for its opinion, when the player asks for it. */
const Why = ({ role, champion }: { role: Role; champion: number }) => {
    const t = useTexts(texts);
    const [said, setSaid] = useState<string>();
    const [busy, setBusy] = useState(false);
    const explain = () => {
        setBusy(true);
        call<{ explanation?: string }>("bp_pool_explain", { lane: role, championId: champion, generate: true })
            .then(
                ({ explanation }) => setSaid(explanation ?? t.noOpinion),
                (failure: Failure) => setSaid(wordsFor(failure)),
            )
            .finally(() => setBusy(false));
    };
    return said ? (
        <small>{said}</small>
    ) : (
        <Button disabled={busy} do={explain}>
            {t.why}
        </Button>
    );
};

const Opinion = ({ access, roles: told }: PoolHealth) => {
    const t = useTexts(texts);
    if (access?.granted === false) {
        const reason = access.reason as keyof typeof t.refused;
        return <State kind="empty" text={t.refused[reason] ?? t.refused.other} />;
    }
    const known = roles.filter((role) => told[role]?.summary || told[role]?.champions?.length);
    if (!known.length) return <State kind="empty" text={t.noOpinion} />;
    return (
        <>
            {known.map((role) => (
                <div key={role}>
                    <h3>{t.roles[role]}</h3>
                    {told[role]!.summary && <p>{told[role]!.summary}</p>}
                    {told[role]!.champions?.map(({ championId: id, summary }) => (
                        <p key={id}>
                            <b>{championName(id)}</b> {summary} <Why role={role} champion={id} />
                        </p>
                    ))}
                </div>
            ))}
        </>
    );
};

/** Not there where nobody offers an opinion. */
const Health = () => {
    const t = useTexts(texts);
    const { failure } = useSource(health);
    if (failure && meaningOf(failure.code) === "notOffered") return null;
    return (
        <Section title={t.health}>
            <Await of={health}>{(opinion) => <Opinion {...opinion} />}</Await>
        </Section>
    );
};

/** Whose pool it is, the League client tells: who has signed in here still has to open it. */
const NoPool = () => {
    const t = useTexts(texts);
    const { value: user } = useSource(session);
    if (user !== null) return <State kind="client-closed" text={t.noClient} />;
    return <State kind="signed-out" text={t.noPool} action={{ text: t.signIn, do: () => open("/settings/account") }} />;
};

export default () => {
    const t = useTexts(texts);
    const isKnown = useSource(championPool, ({ enabled }) => enabled).value;
    return (
        <Page title={t.title} layout="side">
            <Await of={championPool}>
                {({ enabled, roles: pools }) =>
                    enabled ? (
                        <>
                            <p class="pool-note">{t.note}</p>
                            {roles.map((role) => (
                                <RolePool key={role} role={role} {...pools[role]} />
                            ))}
                        </>
                    ) : (
                        <NoPool />
                    )
                }
            </Await>
            {isKnown && <Health />}
        </Page>
    );
};
