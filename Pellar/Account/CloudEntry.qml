import QtQuick
import Pellar.Kit

// A line of a cloud form: what is typed into it is the account's, under the name of its `entry`.
Field {
    id: field

    required property var form // a CloudLoginForm
    required property string entry
    property bool isFirst // has the keyboard when its page is shown
    property bool isHidden: false // nobody who looks on can read it

    signal done() // the Return key

    width: parent ? parent.width : implicitWidth
    implicitHeight: 30
    echoMode: isHidden ? TextInput.Password : TextInput.Normal
    inputMethodHints: Qt.ImhNoPredictiveText | Qt.ImhNoAutoUppercase
    text: form.account[entry]
    onTextEdited: form.account[entry] = text
    onAccepted: done()
    onActiveFocusChanged: if (activeFocus) form.last = field
    Component.onCompleted: {
        if (!isFirst)
            return
        form.first = field
        Qt.callLater(form.takeKeyboard)
    }
}
