#pragma once

// The authorities for certificates that this computer trusts (/etc/ssl), a firm's or school's own among them. By itself the browser engine
// knows only those that it brings along, and what the user has given other browsers.
namespace SystemAuthorities {

// Before the engine looks at its first certificate, since it remembers what it has refused. The first call takes a tenth of a second, and
// others wait for it.
void handToEngine();

}
