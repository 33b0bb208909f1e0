import { render } from "preact";
import { useState } from "preact/hooks";
import { firstLocale, useEvent, useLocale } from "../shared/hooks";
import type { Locale } from "../shared/texts";
import { Minimap, type Sight } from "./minimap";

const Page = ({ first }: { first: Locale }) => {
    useLocale(first);
    const [sight, setSight] = useState<Sight>({});
    useEvent<Sight>("tarn:ostrel-state", (now) => setSight(now));
    return <Minimap sight={sight} />;
};

render(<Page first={await firstLocale()} />, document.body);
