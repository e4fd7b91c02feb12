import QtQuick
import Pellar.AIs
import Pellar.Themes

// Asks for a provider's key, and leads on to its models.
Column {
    id: page

    required property string provider
    required property VendorKeys keys

    // The key may just have been saved.
    signal pick(bool isNew)

    spacing: 24

    ProviderKey {
        id: held
        keys: page.keys
        provider: page.provider
        onAdded: if (hasChatModels) page.pick(true)
    }
    ProviderKeyBox {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(parent.width, 520)
        key: held
    }
    SetupButton {
        anchors.horizontalCenter: parent.horizontalCenter
        height: 50
        visible: held.hasChatModels && held.isKept
        text: "Select AI Model"
        symbol: "list.bullet"
        isProminent: true
        onClicked: page.pick(false)
    }
    Words {
        anchors.horizontalCenter: parent.horizontalCenter
        width: Math.min(parent.width, 420)
        visible: !held.hasChatModels || !held.isKept
        horizontalAlignment: Text.AlignHCenter
        text: held.hasChatModels ? "Save the key to choose one of " + page.provider + "'s models."
            : "Pellar has no chat models from " + page.provider + " yet. Its key is used for video and for listening."
        font.pixelSize: Theme.callout
        color: Theme.secondary
        wrapMode: Text.Wrap
    }
}
