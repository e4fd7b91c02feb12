#include "Connectors/MCP/MCPServerSettings.h"

static QString quoted(const QString &word)
{
    const bool isPlain = !word.isEmpty() && std::ranges::all_of(word.toUcs4(), [](char32_t letter) {
        return QChar::isLetterOrNumber(letter) || (letter < 128 && QString("-_./=:@~+,").contains(QChar(letter)));
    });
    return isPlain ? word : '\'' + QString(word).replace('\'', "'\\''") + '\'';
}

QString MCPServerSettings::commandLine() const
{
    QStringList words{quoted(command)};
    for (const QString &argument : arguments)
        words.append(quoted(argument));
    return words.join(' ');
}

QString MCPServerSettings::location() const
{
    return url ? QString::fromUtf8(url->toEncoded(QUrl::RemoveUserInfo | QUrl::RemoveQuery | QUrl::RemoveFragment)) : commandLine();
}

QString MCPServerSettings::purpose() const
{
    return description.isEmpty() ? "An MCP server: use_connector tells what it offers." : description;
}
