import Pellar.Kit
import Pellar.Themes

// What lies behind a card in a chat.
Box {
    radius: 12
    fill: Theme.primary(0.045)
    line: Theme.primary(0.09)
}
