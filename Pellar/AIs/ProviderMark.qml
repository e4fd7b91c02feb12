import Pellar.Themes

// The mark of a provider, as large as its place.
Symbol {
    property string provider

    name: provider === "pellar-cloud" ? "cloud.fill" : `provider-${provider.toLowerCase()}`
    size: Math.min(width, height) / 1.3
}
