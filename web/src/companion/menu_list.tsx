import { useTexts } from "../shared/texts";
import * as texts from "./texts";

/** What the player may switch; each is a line of the menu. */
export interface Wishes {
    quiet: boolean;
    asleep: boolean;
    above: boolean;
    listens: boolean;
    large: boolean;
}

export const MenuList = ({ now, change, hide }: { now: Wishes; change: (wish: Partial<Wishes>) => void; hide: () => void }) => {
    const t = useTexts(texts).menu;
    return (
        <section class="panel menu">
            {(Object.keys(now) as (keyof Wishes)[]).map((wish) => (
                <label>
                    {t[wish]}
                    <input
                        type="checkbox"
                        role="switch"
                        class="switch"
                        checked={now[wish]}
                        onChange={(event) => change({ [wish]: event.currentTarget.checked })}
                    />
                </label>
            ))}
            <button type="button" onClick={hide}>
                {t.hide}
            </button>
        </section>
    );
};
