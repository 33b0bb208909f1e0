import { championId } from "../shared/champion_keys";
import { type Role, roles } from "../shared/champion_pool";

// Where champions are played, and where else now and then. Who is at home in several roles stands in each.
const played: Record<Role, { often: string; also: string }> = {
    TOP: {
        often: "Aatrox Ambessa Aurora Camille Cassiopeia Chogath Darius DrMundo Fiora Gangplank Garen Gnar Gragas Gwen Heimerdinger Illaoi Irelia Jax Jayce KSante Kayle Kennen Kled Malphite Mordekaiser Nasus Olaf Ornn Pantheon Quinn Renekton Riven Rumble Ryze Sett Shen Singed Sion TahmKench Teemo Trundle Tryndamere Urgot Vladimir Volibear Warwick Yasuo Yone Yorick Zaahen",
        also: "Akali Maokai MonkeyKing Naafiri Poppy Rengar Skarner Smolder Swain Sylas Udyr Vayne Zac",
    },
    JUNGLE: {
        often: "Ambessa Amumu Belveth Briar Diana Ekko Elise Evelynn Fiddlesticks Gragas Graves Hecarim Ivern JarvanIV Karthus Kayn Khazix Kindred LeeSin Lillia MasterYi MonkeyKing Naafiri Nidalee Nocturne Nunu Pantheon Qiyana Rammus RekSai Rengar Sejuani Shaco Shyvana Skarner Sylas Talon Udyr Vi Viego Volibear Warwick XinZhao Zaahen Zac",
        also: "Brand Camille Gwen Jax Locke Maokai Morgana Olaf Poppy Taliyah Trundle Zed Zyra",
    },
    MID: {
        often: "Ahri Akali Akshan Anivia Annie AurelionSol Aurora Azir Cassiopeia Diana Ekko Fizz Galio Hwei Irelia Kassadin Katarina Leblanc Lissandra Locke Lux Malzahar Mel Naafiri Orianna Pantheon Qiyana Ryze Sylas Syndra Taliyah Talon TwistedFate Veigar Vex Viktor Vladimir Xerath Yasuo Yone Zed Zoe",
        also: "Corki Gragas Jayce Kayle Kennen Neeko Smolder Swain Tristana Velkoz Ziggs",
    },
    ADC: {
        often: "Aphelios Ashe Caitlyn Corki Draven Ezreal Jhin Jinx Kaisa Kalista KogMaw Lucian MissFortune Nilah Samira Senna Sivir Smolder Swain Tristana Twitch Varus Vayne Xayah Yunara Zeri Ziggs",
        also: "Cassiopeia Hwei Karthus Mel Seraphine Veigar Yasuo",
    },
    SUPPORT: {
        often: "Alistar Bard Blitzcrank Brand Braum Janna Karma Leona Lulu Lux Maokai Mel Milio Morgana Nami Nautilus Neeko Pantheon Poppy Pyke Rakan Rell Renata Senna Seraphine Sona Soraka Swain Taric Thresh Velkoz Xerath Yuumi Zilean Zyra",
        also: "Amumu Ashe Camille Elise Fiddlesticks Galio Heimerdinger Hwei Shaco Shen TahmKench Teemo Zac",
    },
};

const idsOf = (keys: string) => new Set(keys.split(" ").map(championId));
const known = roles.map((role) => ({ role, often: idsOf(played[role].often), also: idsOf(played[role].also) }));

/** How unusual a champion is in a role: 0 where he is at home. */
const strangeness = (id: number, role: Role) => {
    const { often, also } = known.find((each) => each.role === role)!;
    return often.has(id) ? 0 : also.has(id) ? 1 : 4;
};

interface Line {
    lanes: Map<number, Role>;
    strange: number;
}

/** All ways to share out the free roles, each role once. */
const lineups = (champions: readonly number[], free: readonly Role[]): Line[] => {
    const [id, ...others] = champions;
    if (id === undefined) return [{ lanes: new Map(), strange: 0 }];
    return free.flatMap((role) =>
        lineups(others, free.filter((each) => each !== role)).map(({ lanes, strange }) => ({
            lanes: new Map([[id, role], ...lanes]),
            strange: strange + strangeness(id, role),
        })),
    );
};

/**
 * Who of a team most likely plays where, by where champions usually are. Only what all of the most usual line-ups agree on:
 * a guess that is as good as another one says nothing.
 */
export const usualLanes = (champions: readonly number[], free: readonly Role[]): [Role, number][] => {
    const all = lineups(champions.slice(0, free.length), free);
    const least = Math.min(...all.map(({ strange }) => strange));
    const [first, ...others] = all.filter(({ strange }) => strange === least);
    return [...(first?.lanes ?? [])].flatMap(([id, role]): [Role, number][] =>
        strangeness(id, role) < 2 && others.every(({ lanes }) => lanes.get(id) === role) ? [[role, id]] : [],
    );
};
