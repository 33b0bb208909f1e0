import { useLayoutEffect, useRef, useState } from "preact/hooks";
import { Guard, Page } from "../shared/parts";
import { session } from "../shared/session";
import { useSource } from "../shared/source";
import type { HomePart, Moment } from "./area";
import { areas } from "./areas";
import { Connection } from "./connection";

const parts = areas.flatMap(({ home = [] }) => home).sort((a, b) => a.order - b.order);

export const hasPartsFor = (moment: Moment) => parts.some(({ rare, in: moments }) => !rare && moments.includes(moment));

const Parts = ({ column, moment }: { column: HomePart["column"]; moment: Moment }) => (
    <>
        {parts
            .filter((part) => part.column === column && part.in.includes(moment))
            .map((part) => (
                <Guard key={parts.indexOf(part)}>
                    <part.part />
                </Guard>
            ))}
    </>
);

const readsAfterMs = 500;

/** The button that signs him in mustn't go from under his hand when his first matches arrive. */
const useSignInAlone = (moment: Moment) => {
    const home = useRef<HTMLDivElement>(null);
    const [reads, setReads] = useState(false);
    const asks = useSource(session).value === null && moment === "quiet";
    useLayoutEffect(() => {
        if (!asks) return;
        const look = () => setReads(home.current!.querySelector(".column:first-child:empty") !== null);
        const timer = setTimeout(look, readsAfterMs);
        return () => (clearTimeout(timer), setReads(false));
    }, [asks]);
    return { home, isAlone: asks && reads };
};

/** What the player wants to see at this moment. While no part has anything to show, the connection fills the page. */
export const Home = ({ moment }: { moment: Moment }) => {
    const { home, isAlone } = useSignInAlone(moment);
    return (
        <div class={`home ${isAlone ? "alone" : ""}`} ref={home}>
            <Page layout="side">
                <Parts column="main" moment={moment} />
                <>
                    <Connection />
                    <Parts column="notes" moment={moment} />
                </>
            </Page>
        </div>
    );
};
