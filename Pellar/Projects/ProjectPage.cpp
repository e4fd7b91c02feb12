#include "Projects/ProjectPage.h"

QString ProjectPage::nothing(ProjectPage::Value page, const Project &project)
{
    switch (page) {
    case Threads:
        return project.name +
            "'s threads are listed here once something's been said in one: each is one piece of work, apart from its main chat.";
    case Files:
        return "What's made in " + project.name + "'s chats is listed here.";
    case Plan:
        return project.name + "'s tasks, and who has each, are listed here once its lead plans them. Ask for one in its main chat.";
    case Knowledge:
        return "The knowledge bundles kept for " + project.name + " are listed here.";
    case Members:
        return {};
    case Routines:
        return "The routines done in " + project.name + " are listed here. They're set under Activity, in the toolbar.";
    }
    return {};
}
