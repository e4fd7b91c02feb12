#pragma once

#include "Platform/Record.h"

#include <QDateTime>
#include <QVariantMap>

// One question of a ready start.
struct CapabilityField {
    Q_GADGET
public:
    enum Kind { Line, Text, Choice };
    Q_ENUM(Kind)
    FIELD(QString, name) // also the key of its answer
    FIELD(QString, hint)
    FIELD(Kind, kind)
    FIELD(QStringList, options)
    FIELD(QString, said) // what introduces the answer in the first message, where that isn't the name
public:
    bool operator==(const CapabilityField &) const = default;
};

// A ready start: a kind of work that the Chief of Staff begins from a few answers. Only the first question has to be answered.
struct Capability {
    Q_GADGET
    FIELD(QString, id)
    FIELD(QString, title)
    FIELD(QString, summary)
    FIELD(QString, detail)
    FIELD(QString, blueprint) // that the work follows, or empty
    FIELD(QString, ask)
    FIELD(QString, takes) // what files the user may give to it; empty: none
    FIELD(QList<CapabilityField>, fields)
public:
    using Answers = QVariantMap; // texts by the questions' names

    static const QList<Capability> &all();
    // With this answer, and without any, the agent decides.
    static constexpr char undecided[] = "Let the AI decide";

    bool canStart(const Answers &answers) const;
    // The first message. `files` are paths within the chat's folder.
    QString request(const Answers &answers, const QStringList &files) const;
    bool operator==(const Capability &) const = default;

private:
    QString answer(const CapabilityField &field, const Answers &answers) const; // empty when it isn't answered
};
