import { Guard, Page } from "../shared/parts";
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

/** What the player wants to see at this moment. While no part has anything to show, the connection fills the page. */
export const Home = ({ moment }: { moment: Moment }) => (
    <div class="home">
        <Page layout="side">
            <Parts column="main" moment={moment} />
            <>
                <Connection />
                <Parts column="notes" moment={moment} />
            </>
        </Page>
    </div>
);
