import QtQuick
import Pellar.Themes

// A time of day, with its date where `hasDate`, in the user's own way of writing it. Each part is set by itself: with digits, the arrow
// keys or the two small buttons. The owner keeps the time:
//   TimeField { name: "Time"; value: alarm.at; onChose: value => alarm.at = value }
FocusScope {
    id: field

    property date value
    property bool hasDate
    property var earliest // a date, or undefined; when the user leaves, an earlier time becomes the minute after it
    property string name
    readonly property var parts: {
        const locale = Qt.locale(), time = locale.timeFormat(Locale.ShortFormat).replace(/[^a-zA-Z]*s+/, "")
        const format = hasDate ? locale.dateFormat(Locale.ShortFormat) + "   " + time : time
        return format.match(/'[^']*'|d+|M+|y+|[hH]+|m+|[aA][pP]?|[^dMyhHmaA']+/g)
    }
    readonly property bool isHalved: parts.some(part => kind(part) === "half") // the day, into am and pm
    property int typedDay // also where the month is too short for it: another month may follow
    property int chosen: parts.findIndex(part => kind(part) !== "") // the part that the buttons change

    signal chose(date value)

    function kind(part: string): string {
        return { d: "day", M: "month", y: "year", h: "hour", H: "hour", m: "minute", a: "half", A: "half" }[part[0]] || ""
    }
    function span(kind: string): var {
        const days = new Date(value.getFullYear(), value.getMonth() + 1, 0).getDate()
        return { day: [1, days], month: [1, 12], year: [2000, 2999], hour: isHalved ? [1, 12] : [0, 23], minute: [0, 59], half: [0, 1] }[kind]
    }
    function number(kind: string): int {
        switch (kind) {
        case "day": return value.getDate()
        case "month": return value.getMonth() + 1
        case "year": return value.getFullYear()
        case "hour": return isHalved ? (value.getHours() + 11) % 12 + 1 : value.getHours()
        case "minute": return value.getMinutes()
        case "half": return value.getHours() < 12 ? 0 : 1
        }
        return 0
    }
    function set(kind: string, number: int) {
        const year = kind === "year" ? number : value.getFullYear()
        const month = kind === "month" ? number - 1 : value.getMonth()
        const day = Math.min(kind === "day" ? number : typedDay || value.getDate(), new Date(year, month + 1, 0).getDate())
        let hour = value.getHours()
        if (kind === "hour")
            hour = isHalved ? number % 12 + (hour < 12 ? 0 : 12) : number
        if (kind === "half")
            hour = hour % 12 + 12 * number
        chose(new Date(year, month, day, hour, kind === "minute" ? number : value.getMinutes()))
    }
    function step(kind: string, by: int) {
        const [least, most] = span(kind), next = number(kind) + by
        if (kind === "day")
            typedDay = 0
        set(kind, next < least ? most : next > most ? least : next)
    }
    // Keyboards for Arabic, Persian and Hindi have digits of their own. Empty for any other key.
    function digit(key: string): string {
        const code = key.charCodeAt(0), zero = [0x30, 0x660, 0x6f0, 0x966].find(first => code >= first && code < first + 10)
        return zero === undefined ? "" : String(code - zero)
    }
    // The half of the day that a key names: the user's own word for it, or am and pm, begin so. -1 for any other key.
    function half(key: string): int {
        const letter = key.toLowerCase(), own = [Qt.locale().amText, Qt.locale().pmText]
        return letter === "" ? -1 : [...own, "a", "p"].findIndex(word => word.toLowerCase().startsWith(letter)) % 2
    }
    function go(from: int, by: int) {
        for (let at = from + by; at >= 0 && at < parts.length; at += by)
            if (kind(parts[at]) !== "")
                return places.itemAt(at).forceActiveFocus(Qt.TabFocusReason)
    }

    implicitWidth: row.width + 32
    implicitHeight: 28
    opacity: enabled ? 1 : 0.5
    Accessible.role: Accessible.Grouping
    Accessible.name: name
    onActiveFocusChanged: {
        if (activeFocus)
            return
        typedDay = 0
        if (earliest !== undefined && value < earliest)
            chose(new Date(earliest.getFullYear(), earliest.getMonth(), earliest.getDate(), earliest.getHours(), earliest.getMinutes() + 1))
    }

    FieldBox { anchors.fill: parent; isFocused: field.activeFocus }
    Row {
        id: row
        x: 7
        anchors.verticalCenter: parent.verticalCenter
        Repeater {
            id: places
            model: field.parts
            delegate: Rectangle {
                id: part
                required property string modelData
                required property int index
                readonly property string kind: field.kind(modelData)
                readonly property int value: field.number(kind)
                property string typed // digits, while there may be more to come

                function type(digit: string) {
                    const [least, most] = kind === "day" ? [1, 31] : field.span(kind)
                    typed = Number(typed + digit) > most ? digit : typed + digit
                    const isWhole = typed.length === String(most).length
                    if (Number(typed) >= least) {
                        if (kind === "day")
                            field.typedDay = Number(typed)
                        field.set(kind, Number(typed))
                    }
                    if (isWhole)
                        typed = ""
                }

                width: words.implicitWidth + (kind === "" ? 0 : 4)
                height: 20
                radius: 4
                color: activeFocus ? Qt.alpha(Theme.accent, 0.35) : "transparent"
                activeFocusOnTab: kind !== ""
                Accessible.role: kind === "" ? Accessible.StaticText : Accessible.SpinBox
                Accessible.name: kind === "" ? "" : field.name + ", " + (kind === "half" ? "half of the day" : kind)
                Accessible.ignored: kind === ""
                onActiveFocusChanged: {
                    typed = ""
                    if (activeFocus)
                        field.chosen = index
                }
                Keys.onUpPressed: { typed = ""; field.step(kind, 1) }
                Keys.onDownPressed: { typed = ""; field.step(kind, -1) }
                Keys.onLeftPressed: field.go(index, -1)
                Keys.onRightPressed: field.go(index, 1)
                Keys.onPressed: event => {
                    const digit = field.digit(event.text), half = field.half(event.text)
                    if (kind !== "half" && digit !== "")
                        type(digit)
                    else if (kind === "half" && half >= 0)
                        field.set(kind, half)
                    else
                        return
                    event.accepted = true
                }
                TapHandler { enabled: part.kind !== ""; onTapped: part.forceActiveFocus(Qt.MouseFocusReason) }

                Words {
                    id: words
                    anchors.centerIn: parent
                    text: {
                        if (part.kind === "")
                            return part.modelData.replace(/'/g, "")
                        if (part.kind === "half")
                            return part.value ? Qt.locale().pmText : Qt.locale().amText
                        if (part.kind === "month" && part.modelData.length > 2 && part.typed === "")
                            return Qt.locale().monthName(part.value - 1, Locale.ShortFormat)
                        return part.typed || String(part.value).padStart(part.kind === "minute" ? 2 : Math.min(part.modelData.length, 2), "0")
                    }
                }
            }
        }
    }
    Column {
        anchors { right: parent.right; rightMargin: 5; verticalCenter: parent.verticalCenter }
        Repeater {
            model: [1, -1]
            delegate: Press {
                id: button
                required property int modelData
                text: modelData > 0 ? "Later" : "Earlier"
                corner: 3
                focusPolicy: Qt.NoFocus
                autoRepeat: true
                onClicked: field.step(field.kind(field.parts[field.chosen]), modelData)
                contentItem: Item {
                    implicitWidth: 16
                    implicitHeight: 11
                    Symbol { anchors.centerIn: parent; name: button.modelData > 0 ? "chevron.up" : "chevron.down"; size: 8; weight: Font.Bold; color: Theme.secondary }
                }
                background: Rectangle { radius: 3; color: Qt.alpha(Theme.ink, button.isUnderPointer ? 0.1 : 0) }
            }
        }
    }
}
