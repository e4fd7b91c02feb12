#include "Staff/KeptRecord.h"

#include <QMetaProperty>

static QString handleOf(const QVariant &record)
{
    const QMetaObject *type = record.metaType().metaObject();
    return type ? type->property(type->indexOfProperty("handle")).readOnGadget(record.constData()).toString() : QString();
}

void KeptRecord::setChosen(const QVariant &chosen)
{
    chosen_ = chosen;
    emit chosenChanged();
    const bool isSame = chosen.metaType() == record_.metaType() && handleOf(chosen) == handleOf(record_);
    if (record_.isValid() && !isSame)
        return;
    record_ = chosen;
    emit recordChanged();
}
