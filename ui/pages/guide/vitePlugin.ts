// Makes HTML of the guides in docs/, so that the program carries them as a page.
import { readFileSync } from "node:fs";
import { parsers } from "prettier/plugins/markdown";
import type { Plugin } from "vite";

interface Node {
  type: string;
  value?: string;
  url?: string;
  lang?: string;
  depth?: number;
  ordered?: boolean;
  children?: Node[];
}

export const guides = (): Plugin => ({
  name: "guides",
  load: {
    filter: { id: /\/docs\/(languages\/[\w-]+\/)?[\w-]+\.md$/ },
    async handler(path) {
      const root: Node = await parsers.markdown.parse(readFileSync(path, "utf8"), {} as never);
      return `export default ${JSON.stringify(htmlOf(root))};`;
    },
  },
});

function htmlOf(node: Node): string {
  const inner = node.children?.map(htmlOf).join("") ?? escaped(node.value ?? "");
  const within = (tag: string) => `<${tag}>${inner}</${tag}>`;
  switch (node.type) {
    case "root":
    case "text":
      return inner;
    case "heading":
      return within(`h${node.depth}`);
    case "paragraph":
      return within("p");
    case "strong":
      return within("strong");
    case "emphasis":
      return within("em");
    case "inlineCode":
      return within("code");
    case "code":
      return `<pre tabindex="0">${inner}</pre>`;
    case "list":
      return within(node.ordered ? "ol" : "ul");
    case "listItem":
      return within("li");
    case "table":
      return within("table");
    case "tableRow":
      return within("tr");
    case "tableCell":
      return within("td");
    case "link":
      return linkTo(node.url!, inner);
    default:
      throw new Error(`Guides have no ${node.type} yet`);
  }
}

// Of the other files in docs/, only guides come along.
function linkTo(url: string, inner: string): string {
  const guide = /^(shared-service|integrations)\.md/.exec(url)?.[1];
  const address = guide ? `/guide?about=${guide}` : url;
  return /^(https:|\/)/.test(address) ? `<a class="link" href="${escaped(address)}">${inner}</a>` : inner;
}

const escaped = (text: string) => text.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);
