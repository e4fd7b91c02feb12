#pragma once

// The chats in which the runs of routines work.
namespace RoutineChats {

inline constexpr auto mark = "Routine: "; // their titles begin with it, and the routine's name follows

}
