// An MCP server of the newest protocol: over standard input and output, or over HTTP when there is a PORT.
import { createServer } from "node:http";
import { toNodeHandler } from "@modelcontextprotocol/node";
import { McpServer, createMcpHandler, fromJsonSchema } from "@modelcontextprotocol/server";
import { serveStdio } from "@modelcontextprotocol/server/stdio";

const input = fromJsonSchema({ type: "object", properties: { seconds: { type: "number" } }, required: ["seconds"] });

function make() {
    const server = new McpServer({ name: "small", version: "1.0.0" }, { instructions: "Ask it to wait." });
    server.registerTool("wait", { description: "Waits so long.", inputSchema: input }, async ({ seconds }) => {
        await new Promise(done => setTimeout(done, seconds * 1000));
        return { content: [{ type: "text", text: "Waited for " + seconds + " s." }] };
    });
    return server;
}

if (process.env.PORT)
    createServer(toNodeHandler(createMcpHandler(make))).listen(process.env.PORT, "127.0.0.1");
else
    serveStdio(make);
