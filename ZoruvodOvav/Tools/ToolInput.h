#pragma once

#include "Platform/JsonName.h"

#include <QStringList>
#include <memory>

// What a model calls a tool with, read once for all who look at it. Copies share what was read.
class ToolInput {
public:
    explicit ToolInput(const QString &json);

    // To the letter, for people who are to see what couldn't be understood.
    const QString &asWritten() const { return json_; }
    bool isJson() const { return isJson_; }
    // Itself, for tools that don't go on without JSON: what isn't any fails.
    const ToolInput &checked() const;

    // The members of its object. There are none when it is a list or the like, or no JSON.
    const Json &fields() const { return *fields_; }

    // A member, or one of an object in it, without the white space around it. Empty when it is no text.
    QString text(const char *name) const { return text(fields(), name); }
    static QString text(const Json &object, const char *name);
    // Those of a list of texts that say something, without the white space around them. None when the list holds anything else.
    QStringList texts(const char *name) const;
    // Those of these members that are texts, to the letter: for the line that tells people what a call is about.
    QStringList written(std::initializer_list<const char *> names) const;

private:
    QString json_;
    bool isJson_ = false;
    std::shared_ptr<const Json> fields_;
};
