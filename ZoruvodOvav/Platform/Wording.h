#pragma once

// The words that name the system, for sentences that speak of it: "on this " MACHINE.
#define MACHINE "computer"
#define DESKTOP_APP "desktop app"
#define SYSTEM_NAME "Linux"
#define FILE_BROWSER "Files"
#define KEY_KEEPER "keyring"
#define SHELL_NAME "bash"
#define MENU_BAR "system tray"
#define SHARE_WAYS "Mail"
#define COMMAND_KEY "Ctrl+"
