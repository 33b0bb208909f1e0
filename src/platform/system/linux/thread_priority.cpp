/*
 * Gives the calling thread real-time scheduling while the object lives, then restores its earlier
 * policy and priority; both ends must run on the same thread.
 */
#include "platform/system/thread_priority.hpp"
#include <pthread.h>

namespace tarnivel {

TimeCriticalThread::TimeCriticalThread() {
    sched_param before{};
    ::pthread_getschedparam(::pthread_self(), &policy_before_, &before);
    priority_before_ = before.sched_priority;
    const sched_param first{.sched_priority = 1};
    // If the system refuses, the thread carries on as it was and the destructor changes nothing.
    granted_ = ::pthread_setschedparam(::pthread_self(), SCHED_RR, &first) == 0;
}

// Threads are used again for other tasks.
TimeCriticalThread::~TimeCriticalThread() {
    const sched_param before{.sched_priority = priority_before_};
    if (granted_) ::pthread_setschedparam(::pthread_self(), policy_before_, &before);
}

}
