import QtQuick
import Pellar.Home
import Pellar.Kit
import Pellar.Themes

// One ready start: what it is, and the form with which it begins.
ScrollArea {
    id: page

    required property CapabilityRequest request

    signal started()

    function takeKeyboard() { form.takeKeyboard() }

    Row {
        padding: 24
        spacing: 24
        width: page.width

        CapabilityPicture {
            id: art
            width: Math.min(380, (page.width - 72) * 0.42)
            height: width / 1.5
            radius: 12
            line: Theme.primary(0.14)
            capability: page.request.capability.id
        }
        Column {
            width: Math.min(460, page.width - art.width - 72)
            spacing: 14

            Words { width: parent.width; text: page.request.capability.title; font { pixelSize: Theme.title; weight: Font.DemiBold } }
            Words { width: parent.width; text: page.request.capability.detail; color: Theme.secondary; wrapMode: Text.Wrap; lineHeight: 1.15 }
            CapabilityForm {
                id: form
                width: parent.width
                request: page.request
                startTitle: "Start with Pellar"
                startHelp: "Begins a new chat with Pellar with this request (" + Wording.commandKey + "Return)"
                onStarted: page.started()
            }
        }
    }
}
