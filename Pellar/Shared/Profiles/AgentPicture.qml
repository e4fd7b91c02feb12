import Pellar.Shared

// The picture of an agent, wherever one is listed or speaks.
InitialPicture {
    required property var agent

    handle: agent.handle
    name: agent.name
}
