#pragma once

#include "Staff/Personnel.h"

// The members of a team or a project with their records, the lead first:
//   MemberList { id: members; personnel: page.personnel; whose: page.team }    model: members.rows
class MemberList : public QObject {
    Q_OBJECT
    QML_ELEMENT
    Q_PROPERTY(Personnel *personnel MEMBER personnel_ WRITE setPersonnel REQUIRED)
    Q_PROPERTY(QVariant whose MEMBER whose_ WRITE setWhose REQUIRED) // a Team or a Project
    Q_PROPERTY(QAbstractItemModel *rows READ rows CONSTANT) // of TeamMember

public:
    using QObject::QObject;

    void setPersonnel(Personnel *personnel);
    void setWhose(const QVariant &whose);
    Rows<TeamMember, &TeamMember::handle> *rows() { return &rows_; }

private:
    void update();

    QPointer<Personnel> personnel_;
    QVariant whose_;
    Rows<TeamMember, &TeamMember::handle> rows_;
};
