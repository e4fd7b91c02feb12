#pragma once

#include "Providers/Cloud/CloudValues.h"

#include <QQmlEngine>

// Letters to whoever runs the hosted service, each on one topic.
class CloudFeedback : public QObject {
    Q_OBJECT
    QML_ELEMENT
    QML_SINGLETON
    Q_PROPERTY(QStringList topics READ topics CONSTANT) // none while nobody's address is known

public:
    static QStringList topics()
    {
        if (CloudValues::known().feedbackMail.isEmpty())
            return {};
        return {"Getting started", "AI results", "Billing and usage", "Report a problem", "Suggest an improvement"};
    }
    // A link that opens the user's mail program with the letter begun.
    Q_INVOKABLE static QString draft(const QString &topic)
    {
        return "mailto:" + CloudValues::known().feedbackMail + "?subject=" + QUrl::toPercentEncoding("Pellar Cloud – " + topic);
    }
};
