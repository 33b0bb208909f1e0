import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { championsOf, type ChampionPool, mostHeroes, type Role } from "../shared/champion_pool";
import { championName } from "../shared/champions";
import { useTexts } from "../shared/texts";
import * as texts from "./texts";

/** This window may ask for nothing but the pool, so it goes to the client's pictures itself. */
const Portrait = ({ id, name }: { id: number; name: string }) => {
    const [missing, setMissing] = useState(false);
    const address = `tarn-overlay://localhost/lcu/lol-game-data/assets/v1/champion-icons/${id}.png`;
    return missing ? <i aria-hidden="true">{name.slice(0, 1)}</i> : <img src={address} alt="" draggable={false} onError={() => setMissing(true)} />;
};

/** `does` says what a click on a champion does; without it, he is only shown. */
const Champions = (props: { ids: number[]; does?: string; choose?: (id: number) => void }) => (
    <ul>
        {props.ids.map((id) => {
            const name = championName(id, String(id));
            const shown = [<Portrait id={id} name={name} />, <span>{name}</span>];
            return (
                <li key={id}>
                    {props.choose ? (
                        <button type="button" title={props.does!.replace("{name}", name)} onClick={() => props.choose!(id)}>
                            {shown}
                        </button>
                    ) : (
                        <div>{shown}</div>
                    )}
                </li>
            );
        })}
    </ul>
);

/** What else the player does with the pool: the arguments of "bp_pool_update" */
export type Update = (change: { action: string } & Record<string, unknown>) => void;

interface Actions {
    save: (role: Role, heroes: number[]) => void;
    update: Update;
    drag: () => void;
    /** The main window's page, which says what the pool lacks */
    openPage: () => void;
}

export const PoolPanel = ({ pool, save, update, drag, openPage }: Actions & { pool: ChampionPool }) => {
    const t = useTexts(texts);
    const panel = useRef<HTMLElement>(null);
    const told = useRef(0);
    // The window is as high as its content, which is measured at the usual size. The program wants to know it only while
    // he looks for a match, and anew each time.
    useLayoutEffect(() => {
        if (!pool.queue) {
            told.current = 0;
            return;
        }
        const height = Math.ceil(panel.current!.offsetHeight / pool.scale);
        if (pool.collapsed || height === told.current) return;
        told.current = height;
        update({ action: "resize", contentHeight: height });
    });
    useLayoutEffect(() => document.documentElement.style.setProperty("--scale", String(pool.scale)), [pool.scale]);

    const { role } = pool;
    const { heroes } = pool.roles[role];
    const suggested = championsOf(pool.pool).filter((id) => !heroes.includes(id));
    const bans = championsOf(pool.bans);
    const isFull = heroes.length >= mostHeroes;
    return (
        <section class="pool" ref={panel}>
            <header onPointerDown={(event) => event.button === 0 && !(event.target as Element).closest("button, select") && pool.dragAllowed && drag()}>
                <b>{t.title}</b>
                <select aria-label={t.role} value={role} onChange={(event) => update({ action: "role", lane: event.currentTarget.value as Role })}>
                    {pool.choices.map((each) => (
                        <option value={each}>{t.roles[each]}</option>
                    ))}
                </select>
                <button type="button" aria-label={t.openPage} title={t.openPage} onClick={openPage}>
                    ↗
                </button>
                <button type="button" aria-label={pool.collapsed ? t.unfold : t.fold} aria-expanded={!pool.collapsed} onClick={() => update({ action: "collapse", collapsed: !pool.collapsed })}>
                    {pool.collapsed ? "▾" : "▴"}
                </button>
            </header>
            {!pool.collapsed && (
                <>
                    {heroes.length ? (
                        <Champions ids={heroes} does={t.remove} choose={(id) => save(role, heroes.filter((each) => each !== id))} />
                    ) : (
                        <p>{t.none}</p>
                    )}
                    {suggested.length > 0 && (
                        <>
                            <h2>{t.suggested}</h2>
                            <Champions ids={suggested.slice(0, mostHeroes)} does={t.add} choose={isFull ? undefined : (id) => save(role, [...heroes, id])} />
                        </>
                    )}
                    {bans.length > 0 && (
                        <>
                            <h2>{t.bans}</h2>
                            <Champions ids={bans.slice(0, mostHeroes)} />
                        </>
                    )}
                    {!pool.guideSeen && (
                        <footer>
                            <small>{t.guide}</small>
                            <button type="button" onClick={() => update({ action: "guide" })}>
                                {t.understood}
                            </button>
                        </footer>
                    )}
                </>
            )}
        </section>
    );
};
