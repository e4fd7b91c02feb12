#pragma once

#include "Platform/JsonName.h"

#include <QString>
#include <memory>
#include <optional>

// A small file in which one store of the program keeps its state. Failures stay away from the store: what can't be read is nothing,
// and where nothing can be written the file stays as it was.
class KeptFile {
public:
    explicit KeptFile(const QString &path) : path_(path) { }

    // `decode` gives nothing for what it doesn't understand.
    template <class Decode>
    auto read(const Decode &decode) -> std::invoke_result_t<Decode, Json>
    {
        const std::shared_ptr<const Json> json = contents();
        const auto value = json ? decode(*json) : std::nullopt;
        isUnreadable_ = !value && isThere();
        return value;
    }

    // A file that was there but couldn't be read is kept beside the new one. False when it couldn't be written.
    bool write(const Json &value);
    bool writeText(const QByteArray &json);

private:
    std::shared_ptr<const Json> contents() const; // nothing when it can't be read
    bool isThere() const;

    QString path_;
    bool isUnreadable_ = false;
};
