import Pellar.Shared

// The picture of a human, wherever one is listed.
InitialPicture {
    required property var person

    handle: person.handle
    name: person.name
}
