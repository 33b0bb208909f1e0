import type { ComponentType } from "preact";
import { useLayoutEffect, useState } from "preact/hooks";
import { Guard, State } from "../shared/parts";
import { useTexts } from "../shared/texts";
import type { Moment, PageProps } from "./area";
import { Home } from "./home";
import { type Found, lookUp } from "./places";
import * as texts from "./texts";

interface ShownPage {
    found: Found;
    component?: ComponentType<PageProps> | undefined;
    again?: (() => void) | undefined;
}

const loaded = new Map<string, ComponentType<PageProps>>();

/** The page at an address. The one before stays until the new one can be drawn. */
export const useShownPage = (address: string): ShownPage => {
    const wanted = lookUp(address);
    const ready = !wanted.load || loaded.has(wanted.pattern);
    const [shown, setShown] = useState<ShownPage>({ found: wanted });
    const now = ready ? { found: wanted, component: loaded.get(wanted.pattern) } : shown;
    useLayoutEffect(() => {
        let current = true;
        const load = () =>
            wanted.load?.().then(
                ({ default: component }) => {
                    loaded.set(wanted.pattern, component);
                    if (current) setShown({ found: wanted, component });
                },
                (error) => {
                    reportError(error);
                    if (current) setShown({ found: wanted, again: load });
                },
            );
        if (ready) setShown(now);
        else void load();
        return () => void (current = false);
    }, [address]);
    return now;
};

export const Shown = ({ found, component: Component, again, moment }: ShownPage & { moment: Moment }) => {
    const t = useTexts(texts);
    if (again) return <State kind="failed" text={t.pageFailed} action={{ text: t.tryAgain, do: again }} />;
    if (!found.load) return <Home moment={moment} />;
    if (!Component) return null; // the window's first page, for a moment
    const { at: _, ...place } = found.props;
    return (
        <Guard key={`${found.pattern} ${JSON.stringify(place)}`}>
            <Component {...found.props} />
        </Guard>
    );
};
