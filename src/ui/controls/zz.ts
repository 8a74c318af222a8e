import '../../app/toast'
