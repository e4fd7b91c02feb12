import QtQuick
import QtQuick.Templates as T
import Pellar.Kit
import Pellar.Themes

// Asks before something is done, or only says something when `cancelTitle` is empty. Everything else in the window waits.
//   Question { id: sure; title: "Delete it?"; words: "…"; action: "Delete"; isDestructive: true; onAgreed: … }    then sure.open()
T.Popup {
    id: question

    property string title
    property string words
    property string action: "OK"
    property string cancelTitle: "Cancel"
    property bool isDestructive
    readonly property KeyboardLoan loan: KeyboardLoan { target: question }

    signal agreed()

    parent: T.Overlay.overlay
    x: parent ? Math.round((parent.width - width) / 2) : 0
    y: parent ? Math.round((parent.height - height) / 2) : 0
    width: 340
    height: column.implicitHeight
    modal: true
    focus: true
    closePolicy: T.Popup.NoAutoClose
    onAboutToShow: {
        enabled = true
        contentItem.focus = true // a screen reader tells of what has the keyboard; and the button that had it last may delete something
    }
    Component.onCompleted: contentItem.parent.Accessible.ignored = true // its contents are the dialog that a screen reader tells of
    onAboutToHide: enabled = false // it is still there for a moment, and was answered

    contentItem: Item {
        Accessible.role: Accessible.Dialog
        Accessible.name: question.title
        Accessible.description: question.words
        KeyAnswer { key: Qt.Key_Escape; onPressed: question.close() }
        Column {
            id: column
            x: 20
            width: parent.width - 40
            topPadding: 20
            bottomPadding: 18
            spacing: 8
            Words { width: parent.width; text: question.title; font { pixelSize: 14; weight: Font.DemiBold } wrapMode: Text.Wrap }
            Words { width: parent.width; text: question.words; font.pixelSize: 12; color: Theme.secondary; wrapMode: Text.Wrap; visible: text !== "" }
            Row {
                anchors.right: parent.right
                topPadding: 10
                spacing: 8
                PushButton {
                    visible: text !== ""
                    text: question.cancelTitle
                    isLarge: true
                    onClicked: question.close()
                }
                PushButton {
                    id: agree
                    text: question.action
                    isLarge: true
                    isProminent: true
                    isDestructive: question.isDestructive
                    onClicked: {
                        question.close()
                        question.agreed()
                    }
                    KeyAnswer { key: Qt.Key_Return; enabled: !question.isDestructive; onPressed: agree.clicked() }
                }
            }
        }
    }
    background: CardSurface { shadow: Qt.rgba(0, 0, 0, 0.4); shadowRadius: 40; shadowY: 16 }
    T.Overlay.modal: Rectangle {
        color: Qt.rgba(0, 0, 0, 0.4)
        Behavior on opacity { Fade { response: Motion.small } }
    }
    enter: Transition { Fade { property: "opacity"; from: 0; to: 1; response: Motion.small } }
    exit: Transition { Fade { property: "opacity"; to: 0; response: Motion.small } }
}
