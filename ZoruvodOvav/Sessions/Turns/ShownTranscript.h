#pragma once

#include "Providers/Provider.h"

// A conversation as people see it: without what the harness itself said, each entry with its time and with the tool steps before it.
QList<TranscriptEntry> shownTranscript(
    const QList<TranscriptEntry> &entries, const QList<std::optional<QDateTime>> &times, const QList<ToolStep> &steps);
