import QtQuick
import Pellar.AIs
import Pellar.Themes

// The way to a new user's AI. The program's main.cpp plays the provider and keeps a key for it.
Item {
    width: 1900
    height: 1560

    ThemeBackground { anchors.fill: parent }
    ModelShelf { id: shelf }

    AISetupView { width: 940; height: 700; shelf: shelf }
    AISetupView { x: 950; width: 940; height: 700; shelf: shelf; source: "remote" }
    AISetupView { y: 710; width: 940; height: 840; shelf: shelf; source: "remote"; isPicking: true; pickedFrom: "Anthropic" }

    ProviderKeyPage { x: 970; y: 720; width: 440; keys: shelf.keys; provider: "OpenAI" }
    ProviderKeyPage { x: 1440; y: 720; width: 440; keys: shelf.keys; provider: "Anthropic" }
    AISourceCard { x: 970; y: 1240; width: 346; isUnderPointer: true }
    AISourceCard { x: 1360; y: 1240; width: 346; isLocal: true; isUnderPointer: true }
    Column {
        x: 970
        y: 1500
        spacing: 10
        KeyRow { width: 440; keys: shelf.keys; provider: "OpenAI" }
    }
    KeyRow { x: 1440; y: 1500; width: 440; keys: shelf.keys; provider: "Anthropic"; title: "API Key" }
}
